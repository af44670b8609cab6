/*
 * Fills in a popup's texts and turns a layer's name into an index; each text is a string plus a
 * flag that says whether it is a key still to be localised.
 */
#include "ui/framework/ScreenNames.h"

#include <algorithm>

#include "engine/scene/Layers.h"
#include "ui/framework/LocalisationKeys.h"

int VorlaLayerName::LayerIndex() const { return std::max(0, LayerNumber(m_layerName)); }

VorlaPopupData::VorlaPopupData(LocalisationKeys title, LocalisationKeys body) {
    SetTitle(title);
    SetBody(body);
}
VorlaPopupData::VorlaPopupData(LocalisationKeys title, std::string body)
    : m_body(std::move(body)), m_localiseBody(false) {
    SetTitle(title);
}
VorlaPopupData::VorlaPopupData(std::string title, LocalisationKeys body)
    : m_title(std::move(title)), m_localiseTitle(false) {
    SetBody(body);
}
VorlaPopupData::VorlaPopupData(std::string title, std::string body)
    : m_title(std::move(title)), m_body(std::move(body)), m_localiseTitle(false), m_localiseBody(false) {}

void VorlaPopupData::SetTitle(LocalisationKeys key) {
    m_title = EnumName(key);
    // None switches localising off, so its name isn't looked up as a key; HasWords takes "None"
    // for no words.
    m_localiseTitle = key != LocalisationKeys::None;
}

void VorlaPopupData::SetBody(LocalisationKeys key) {
    m_body = EnumName(key);
    m_localiseBody = key != LocalisationKeys::None;
}
