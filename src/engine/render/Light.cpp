/*
 * Enters each enabled Light and Air in the lists of Graphics and takes it out when disabled; the
 * lists hold plain pointers.
 */
#include "engine/render/Light.h"

#include "engine/render/Graphics.h"
#include "engine/scene/World.h"

COMPONENT(Light)
COMPONENT(Air)

void Light::OnEnable() { GetWorld().Service<Graphics>().m_lights.push_back(this); }
void Light::OnDisable() { std::erase(GetWorld().Service<Graphics>().m_lights, this); }

void Air::OnEnable() { GetWorld().Service<Graphics>().m_airs.push_back(this); }
void Air::OnDisable() { std::erase(GetWorld().Service<Graphics>().m_airs, this); }
