/*
 * Checks which analytics providers hear which calls, and in what words. Init creates the core and
 * registers one Notebook for each name; the notebooks write into one vector of the fixture, so an
 * expectation also fixes the order among them. Heard() empties that vector, and each check covers
 * only what came since the last. Consent, the user id, the advertising id and the remote values
 * are put in place before Init where a test wants the start itself to act on them. One test leaves
 * Init out and reads the phone's log instead.
 */
#include <gmock/gmock.h>

#include "engine/scene/World.h"
#include "phone/Phone.h"
#include "platform/TestPhone.h"
#include "platform/analytics/VorlaAnalytics.h"
#include "platform/consent/PrivacyConsent.h"
#include "platform/core/UserDetails.h"
#include "platform/core/VorlaCore.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// Notes down what it is told: "First event(a=1)".
class Notebook final : public IAnalyticsProvider {
public:
    // Holds a reference to the fixture's vector, which therefore has to outlive every notebook.
    Notebook(std::string name, std::vector<std::string>& heard) : m_name(std::move(name)), m_heard(heard) {}
    void Initialize(const AnalyticsProviderConfiguration*) override {}
    std::string GetProviderName() const override { return m_name; }
    void Log(const std::string& event) override { Hear(event); }
    void Log(const std::string& event, const Texts& parameters) override {
        // Takes the first pair unchecked, so the map must hold one. An empty Texts is expected as
        // plain "A race" further down, which only the overload without parameters writes.
        Hear(event + " " + parameters.begin()->second);
    }
    void Log(const std::string& event, const ValueMap& values) override {
        Hear(event + " = " + values.begin()->second.AsText());
    }
    void LogUserProperties(const ValueMap& values) override { Hear("is " + values.begin()->second.AsText()); }
    void LogCurrencyGiven(const std::string& currency, int32_t amount, const std::string&, float) override {
        Hear("+" + std::to_string(amount) + currency);
    }
    void LogCurrencySpent(const std::string& currency, int32_t amount, const std::string&, const std::string&,
                          float) override {
        Hear("-" + std::to_string(amount) + currency);
    }
    void LogPurchaseAttempt(const PurchaseData& purchase) override { Hear("sold " + purchase.ProductID); }
    void SetUserId(const std::string& id) override { Hear("user " + id); }
    void EnableAgeRestrictions(bool isOn) override { Hear(isOn ? "child" : "grown-up"); }
    std::vector<std::string> GetDataProcessors() const override { return {m_name}; }
    void ApplicationPaused(bool isPaused) override { Hear(isPaused ? "paused" : "resumed"); }

private:
    void Hear(const std::string& what) { m_heard.push_back(m_name + " " + what); }
    std::string m_name;
    std::vector<std::string>& m_heard;
};

class AnalyticsTest : public testing::Test {
protected:
    void Init(std::vector<std::string> names = {"A"}) {
        VorlaCore::Create();
        VorlaAnalyticsConfiguration configuration;
        // The factory copies the name, since both the loop variable and the list are gone once
        // Init returns; through this it reaches m_heard.
        for (const std::string& name : names)
            configuration.Modules.push_back({[=, this] { return std::make_unique<Notebook>(name, m_heard); }, nullptr});
        VorlaAnalytics::Create()->Init(configuration);
    }
    std::vector<std::string> Heard() { return std::exchange(m_heard, {}); }

    // Members die in reverse order: with m_world declared last, the phone and the vector are still
    // there while the world is torn down.
    TestPhone m_phone;
    std::vector<std::string> m_heard;  // the end of the world is still told
    World m_world;
};

TEST_F(AnalyticsTest, EverybodyOrThoseOfTheMaskAreTold) {
    UserDetails::SetId("zest");
    Init({"A", "B"});
    EXPECT_THAT(Heard(), ElementsAre("A user zest", "B user zest"));
    UserDetails::SetId("lime");
    EXPECT_THAT(Heard(), ElementsAre("A user lime", "B user lime"));
    using Texts = VorlaAnalytics::Parameters;
    // The list names the providers meant. Without one both are told, and "C", which nobody is
    // called, reaches no one.
    VorlaAnalytics::Log("start", {"B"});
    VorlaAnalytics::Log("race", Texts{{"stage", "Snow"}});
    VorlaAnalytics::Log("race", Texts{}, {"A"});
    VorlaAnalytics::Log("nobody", {"C"});
    EXPECT_THAT(Heard(), ElementsAre("B start", "A race Snow", "B race Snow", "A race"));
    m_world.Pause(true);
    // An empty id adds no line of its own, so only the pause is heard.
    VorlaAnalytics::SetUserID("");
    EXPECT_THAT(Heard(), ElementsAre("A paused", "B paused"));
}

TEST_F(AnalyticsTest, AChildIsToldToTheServicesConcernedWheneverItIsKnown) {
    using Rule = PrivacyConsent::ConsentTypes;
    PrivacyConsent::SetConsentStateFor("B", Rule::COPPA, true);
    // Of A's settings only the last COPPA value shows: one "child" and no trace of NoTracking or
    // of the earlier false.
    PrivacyConsent::SetConsentStateFor("A", Rule::NoTracking, true);
    PrivacyConsent::SetConsentStateFor("A", Rule::COPPA, false);
    PrivacyConsent::SetConsentStateFor("A", Rule::COPPA, true);
    Init({"A", "B"});
    EXPECT_THAT(Heard(), ElementsAre("A child", "B child"));
    PrivacyConsent::SetConsentStateFor("B", Rule::COPPA, false);
    // The same value again is passed on again, hence two equal lines. C isn't registered, and GDPR
    // isn't a matter of age, so neither adds a third.
    PrivacyConsent::SetConsentStateFor("B", Rule::COPPA, false);
    PrivacyConsent::SetConsentStateFor("C", Rule::COPPA, true);
    PrivacyConsent::SetConsentStateFor("B", Rule::GDPR, true);
    EXPECT_THAT(Heard(), ElementsAre("B grown-up", "B grown-up"));
}

TEST_F(AnalyticsTest, APurchaseIsToldOnceAndOnlyASale) {
    Init();
    PurchaseData purchase;
    purchase.ProductID = "gems";
    purchase.TransactionID = "1";
    purchase.IsActualSale = true;
    VorlaAnalytics::LogPurchaseAttempt(purchase);
    VorlaAnalytics::LogPurchaseAttempt(purchase);
    purchase.TransactionID = "2";
    // What is no sale still uses up its transaction id: when "2" comes back as a real sale, it
    // stays unheard like the second "1".
    purchase.IsActualSale = false;
    VorlaAnalytics::LogPurchaseAttempt(purchase);
    purchase.IsActualSale = true;
    VorlaAnalytics::LogPurchaseAttempt(purchase);
    // Without an id even a real sale isn't told.
    purchase.TransactionID = "";
    VorlaAnalytics::LogPurchaseAttempt(purchase);
    EXPECT_THAT(Heard(), ElementsAre("A sold gems"));
}

TEST_F(AnalyticsTest, BeforeTheStartNobodyHearsAndTheLogSaysSo) {
    // One call makes two events, and each of them writes its own line when Init hasn't run.
    VorlaAnalytics::LogCurrencyBalance("Premium", 3);
    EXPECT_THAT(m_phone.Logged(),
                ElementsAre("VorlaAnalytics::Attempting to log event balance before calling Init()",
                            "VorlaAnalytics::Attempting to log event CurrencyBalance before calling Init()"));
}

struct SamplingCase {
    const char *name, *id;
    int rate;
    bool isSampled;
};
class Sampling : public AnalyticsTest, public testing::WithParamInterface<SamplingCase> {};

TEST_P(Sampling, TakesTheSameShareOfDevicesEachTime) {
    // The id supplies the last eight digits, which together with the four zeros before them fill
    // the final group of twelve.
    m_phone.Write("phone/advertising-id", std::string("00000000-0000-0000-0000-0000") + GetParam().id);
    m_phone.Write("phone/remote-values.json", R"({"EventSamplingRate": )" + std::to_string(GetParam().rate) + "}");
    Init();
    // Fifty frames of 0.02 s let one second of game time pass between the start and the first
    // event.
    for (int i = 0; i < 50; ++i) m_world.Frame(0.02);
    VorlaAnalytics::Log("bare");
    VorlaAnalytics::Log("texts", VorlaAnalytics::Parameters{{"a", "1"}});
    if (GetParam().isSampled)
        EXPECT_THAT(Heard(), ElementsAre("A bare", "A texts 1"));
    else
        EXPECT_THAT(Heard(), IsEmpty());
    VorlaAnalytics::Log("values", ValueMap{{"a", 1}});  // these are never held back, as what follows
    VorlaAnalytics::LogUserUpdate(VorlaAnalytics::Parameters{{"a", "new"}});
    VorlaAnalytics::LogCurrencyGiven("Gems", 2, "Gift", 0);
    VorlaAnalytics::LogCurrencyBalance("Gems", 5);
    EXPECT_THAT(Heard(), ElementsAre("A values = 1", "A is new", "A +2Gems", "A CurrencyBalance = Gems"));
}

// The first three rows fit the rule that a device takes part if its number divides by the rate: 10
// % 10 is 0, 11 % 10 is 1, and 4294967295 % 5 is 0, whereas the same bits read as signed would be
// -1 and leave a remainder. A rate of 0 can't divide anything and "g" is no hexadecimal digit; in
// both cases the device takes part.
INSTANTIATE_TEST_SUITE_P(Devices, Sampling,
                         testing::Values(SamplingCase{"TenOfTen", "0000000A", 10, true},
                                         SamplingCase{"ElevenOfTen", "0000000b", 10, false},
                                         SamplingCase{"Unsigned", "FFFFFFFF", 5, true},
                                         SamplingCase{"RateZero", "0000000b", 0, true},
                                         SamplingCase{"NoNumber", "0000000g", 10, true}),
                         [](const auto& row) { return row.param.name; });

}  // namespace
