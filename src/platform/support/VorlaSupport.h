#pragma once

#include <string>

#include "foundation/VorlaSingleton.h"

// Help and questions.
class VorlaSupport : public VorlaSingleton<VorlaSupport> {
public:
    void Initialize() {}
    static void ShowFAQ() {}
    static void ShowFAQQuestion(const std::string& /*id*/) {}
};
