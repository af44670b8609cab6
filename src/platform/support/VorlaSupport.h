#pragma once

#include <map>
#include <string>

#include "foundation/VorlaSingleton.h"

// Help and questions.
class VorlaSupport : public VorlaSingleton<VorlaSupport> {
public:
    void Initialize() {}
    static void OnTokenReceived(const std::string& /*pushToken*/) {}
    static void OnFCMMessageReceived(const std::map<std::string, std::string>& /*data*/) {}
    static void LeaveBreadcrumb(const std::string& /*text*/) {}  // what the player did last
    static void ShowFAQ() {}
    static void ShowFAQQuestion(const std::string& /*id*/) {}
};
