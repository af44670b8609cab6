#pragma once

#include <string>

#include "engine/base/Ref.h"

class UIRawImage;

// A player's picture, or the one that stands for anybody until it comes and
// where there is none. Whoever is shown next in the same place takes it over.
void ShowFace(const Ref<UIRawImage>& picture, const std::string& socialId);
std::string OwnSocialId();  // empty when no account is linked
