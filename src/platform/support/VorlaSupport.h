#pragma once

#include <map>
#include <memory>
#include <string>

#include "foundation/VorlaSingleton.h"

class ISupportProvider;
struct SupportProvider;

// With whom the support desk is set up.
struct VorlaSupportConfiguration {
    std::shared_ptr<::SupportProvider> SupportProvider;  // SupportProviders.h has them
    bool VerboseLogging = false;
};

// Help and questions: articles that open over the game, and somebody to write
// to. All of it goes to one provider, the first that comes. Before that, and
// without the desk, nothing happens.
class VorlaSupport : public VorlaSingleton<VorlaSupport> {
public:
    VorlaSupport();
    ~VorlaSupport() override;

    void Initialize(const VorlaSupportConfiguration& configuration);
    void InitializeProvider(const SupportProvider& provider);

    static std::string GetActiveProviderName();
    static void SetUserId(const std::string& userId);
    static void Login(const std::string& userId, const std::string& userName, const std::string& email);
    static void ShowFAQ();
    static void ShowFAQSection(const std::string& section);
    static void ShowFAQQuestion(const std::string& question);  // "517"; assets/phone/support has them
    static void ShowConversation();
    static void ShowPrefillConversation(const std::string& prefillText);
    static void OnTokenReceived(const std::string& pushToken);
    static void OnFCMMessageReceived(const std::map<std::string, std::string>& data);
    static void LeaveBreadcrumb(const std::string& text);  // what the player did last

    FIELDS_AFTER(Component)

private:
    template <class F>
    static void Tell(const F& call);

    VorlaSupportConfiguration m_configuration;
    std::unique_ptr<ISupportProvider> m_supportProvider;
};
