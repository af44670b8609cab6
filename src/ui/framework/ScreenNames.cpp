#include "ui/framework/ScreenNames.h"

#include <algorithm>

#include "engine/scene/Layers.h"

int VorlaLayerName::LayerIndex() const { return std::max(0, LayerNumber(m_layerName)); }
