#include "game/shell/Player.h"

#include "engine/render/Texture.h"

COMPONENT(Player)

void Player::OnWake() {}
void Player::OnStart() {}
