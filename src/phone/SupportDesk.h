#pragma once

#include <functional>
#include <string>

#include "engine/base/Enum.h"
#include "engine/base/Value.h"
#include "phone/PhoneWindow.h"

// The help that an app brings along: articles to read, and somebody to write to.
// Each call that shows something says anew how, in the words of the service.
class SupportDesk {
public:
    virtual ~SupportDesk() = default;
    virtual void Install(const std::string& appId, const std::string& domain, const ValueMap& configuration) = 0;
    virtual void Login(const ValueMap& user) = 0;
    virtual void RegisterPushToken(const std::string& token) = 0;
    virtual void HandlePushNotification(const ValueMap& data) = 0;  // an answer from the desk
    virtual void ShowFAQs(const ValueMap& configuration) = 0;
    virtual void ShowFAQSection(const std::string& section, const ValueMap& configuration) = 0;
    virtual void ShowSingleFAQ(const std::string& question, const ValueMap& configuration) = 0;
    virtual void ShowConversation(const ValueMap& configuration) = 0;
    virtual void LeaveBreadcrumb(const std::string& text) = 0;  // what the player did last
};

// Its window PhoneSupport, whose class stands above, where the game's words are.
class SupportDeskWindow : public PhoneWindow {
public:
    MEMBER_ENUM(Page, Topics, Section, Article, Conversation)
    struct Wish {
        Page page = Page::Topics;
        std::string id = {};                 // of the section or article
        std::string prefill = {};            // what the player is about to write
        bool mayWrite = true;                // children don't
        std::string answers = {};            // from the desk, not read yet
        std::function<void()> onWrite = {};  // when he goes on from an article to a conversation
    };
    virtual void Show(const Wish& wish) = 0;
    // What was said is kept: log/Support.log in the phone's folder.
    static constexpr const char* k_log = "Support";

    FIELDS_AFTER(PhoneWindow)
};
