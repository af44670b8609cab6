// What each analytics service is told, read from the phone's own logs.
#include <gmock/gmock.h>

#include "engine/base/Json.h"
#include "engine/scene/World.h"
#include "phone/CrashReports.h"
#include "phone/Phone.h"
#include "platform/TestPhone.h"
#include "platform/analytics/AnalyticsProviders.h"
#include "platform/analytics/AppsflyerAnalyticsStrategy.h"
#include "platform/analytics/FirebaseAnalyticsStrategy.h"
#include "platform/core/VorlaCore.h"
#include "platform/store/VorlaStore.h"

using testing::AllOf;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

namespace {

// Plays the game's side of analytics and reads back what the phone's services wrote down. Told is
// the one way to look at a service, and it remembers per service how far it has read, so a test
// can skip the lines of the start by calling it once and dropping the result.
class StrategiesTest : public testing::Test {
protected:
    // The core has to exist before analytics. The ten frames at the end give the services time to
    // come up and to write what the session start tells them.
    void Start() {
        VorlaCore::Create();
        VorlaAnalytics::Create()->Init(
            {.Modules = AnalyticsModules(), .AttributionProvider = MakeAttributionProvider()});
        VorlaAnalytics::StartSession();
        Wait(0.2);
    }
    void Wait(double seconds) {
        for (int i = 0; i < seconds * 50; ++i) m_world.Frame(0.02);
    }
    // Its lines since the last call, without their times.
    std::vector<std::string> Told(const std::string& service) {
        std::vector<std::string> told;
        for (const Value& line : m_world.Service<Phone>().Logged(service)) {
            ValueMap record = *line.Map();
            // The time differs from run to run, and without it whole lines can be compared as
            // text.
            record.Remove("time");
            told.push_back(ToJson(record));
        }
        // The whole log is read anew each time, and the lines seen before are cut off. exchange
        // stores the new count and returns the old one: after 2 lines and then 3, it stores 3,
        // returns 2, and one line is left. This relies on a log that only grows.
        told.erase(told.begin(),
                   told.begin() + static_cast<std::ptrdiff_t>(std::exchange(m_read[service], told.size())));
        return told;
    }

    // Declared before the world, so that the folder is there when services start and is removed
    // after they have ended.
    TestPhone m_phone;
    World m_world;
    std::map<std::string, size_t> m_read;
};

// One event in three forms. The first service keeps names, number and null as they are. The second
// drops the dot and the space from names and writes null as "Null". The third turns values into
// text, 12 into "12" and null into an empty one.
TEST_F(StrategiesTest, EachHearsAnEventInItsOwnForm) {
    Start();
    EXPECT_THAT(VorlaAnalytics::GetActiveProviderNames(),
                ElementsAre("Amplitude", "Appsflyer", "Firebase", "Crashlytics", "VorlaSupport"));
    EXPECT_THAT(Told("ProductAnalytics"), ElementsAre(R"({"session":"start"})", HasSubstr("StartSession")));
    // Moves the marks of both logs past the lines of the start.
    Told("AppAnalytics"), Told("InstallAttribution");

    VorlaAnalytics::Log("Race.Finished", ValueMap{{"Track Name", "Snow"}, {"Time", 12}, {"None", {}}});
    EXPECT_THAT(Told("ProductAnalytics"),
                ElementsAre(R"({"event":"Race.Finished","properties":{"Track Name":"Snow","Time":12,"None":null}})"));
    EXPECT_THAT(Told("AppAnalytics"),
                ElementsAre(R"({"event":"RaceFinished","parameters":{"TrackName":"Snow","Time":12,"None":"Null"}})"));
    EXPECT_THAT(Told("InstallAttribution"),
                ElementsAre(R"({"event":"Race.Finished","values":{"Track Name":"Snow","Time":"12","None":""}})"));
}

TEST_F(StrategiesTest, VerboseSettingsShowOnTheConsoleWhatTheAppPlatformHears) {
    VorlaCore::Create();
    FirebaseAnalyticsStrategy quiet, verbose;
    // Without settings the strategy must keep quiet. The console log is read once, at the end, so
    // it would hold the lines of both.
    quiet.Initialize(nullptr);
    Wait(0.2);
    quiet.Log("Quiet");
    AnalyticsProviderConfiguration settings;
    settings.VerboseLogging = true;
    verbose.Initialize(&settings);
    verbose.Log("Verbose");
    const std::vector<std::string> lines = m_phone.Logged();
    EXPECT_THAT(lines, Contains(HasSubstr("Verbose")));
    EXPECT_THAT(lines, Not(Contains(HasSubstr("Quiet"))));
}

TEST_F(StrategiesTest, TheAppPlatformTakesShortNamesAndFewParameters) {
    Start();
    Told("AppAnalytics");
    VorlaAnalytics::Parameters many;
    // 30 parameters of 150 characters go in; 25 come out, their values cut to 100. p24 is the 25th
    // that was added, and so the last that fits.
    for (int i = 0; i < 30; ++i) many["p" + std::to_string(i)] = std::string(150, 'x');
    VorlaAnalytics::Log(std::string(45, 'e'), many, {"Firebase"});
    const Value event = ParseJson(Told("AppAnalytics").at(0));
    EXPECT_EQ(event["event"].AsText(), std::string(40, 'e'));
    EXPECT_EQ(event["parameters"].Size(), 25u);
    EXPECT_EQ(event["parameters"]["p24"].AsText(), std::string(100, 'x'));

    // A property name of 25 characters is cut to 24 and a value of 40 to 36. A name of exactly 24
    // stays whole, the number becomes text, and the property without a value leaves no line.
    VorlaAnalytics::LogUserUpdate(
        ValueMap{{std::string(25, 'n'), std::string(40, 'v')}, {std::string(24, 'm'), 1.5}, {"absent", {}}},
        {"Firebase"});
    EXPECT_THAT(Told("AppAnalytics"),
                ElementsAre(R"({"property":")" + std::string(24, 'n') + R"(","value":")" + std::string(36, 'v') + "\"}",
                            R"({"property":")" + std::string(24, 'm') + R"(","value":"1.5"})"));
}

TEST_F(StrategiesTest, MoneyIsToldInEachServicesWords) {
    Start();
    for (const char* log : {"AppAnalytics", "ProductAnalytics", "InstallAttribution"}) Told(log);
    VorlaAnalytics::LogCurrencySpent("Premium", 50, "Upgrade", "Speed", 0);
    EXPECT_THAT(Told("AppAnalytics"), ElementsAre(AllOf(HasSubstr("spend_virtual_currency"), HasSubstr("\"50\""))));
    EXPECT_THAT(Told("ProductAnalytics"), ElementsAre(HasSubstr(R"("ItemType":"Upgrade","Item":"Speed")")));

    PurchaseData purchase;
    purchase.ProductID = "gems.pocket";
    purchase.TransactionID = "1";
    purchase.LocalPrice = 0.89;
    purchase.Quantity = 3;
    purchase.IsActualSale = true;
    VorlaAnalytics::LogPurchaseAttempt(purchase);  // the store has refused it
    EXPECT_THAT(Told("AppAnalytics"), IsEmpty());
    // This log hasn't been read since the currency was spent, so its single line stands for both
    // calls, the spending and the refused purchase.
    EXPECT_THAT(Told("InstallAttribution"), ElementsAre(HasSubstr("CurrencySpent")));
    EXPECT_THAT(Told("ProductAnalytics"), ElementsAre(HasSubstr(R"("Validated":"no")")));
    purchase.TransactionID = "2";
    purchase.Successful = true;
    VorlaAnalytics::LogPurchaseAttempt(purchase);
    // The price is passed on as it is, 0.89 and not three times that, with the quantity beside it
    // as text. The install service is told a quantity of 1 for the same purchase. Product
    // analytics gets two lines, the revenue first and then the attempt.
    EXPECT_THAT(Told("AppAnalytics"), ElementsAre(AllOf(HasSubstr(R"("value":0.89)"), HasSubstr(R"("quantity":"3")"))));
    EXPECT_THAT(Told("InstallAttribution"), ElementsAre(HasSubstr(R"("af_quantity":"1")")));
    EXPECT_THAT(Told("ProductAnalytics"), ElementsAre(HasSubstr("revenue"), HasSubstr(R"("Validated":"yes")")));
}

TEST_F(StrategiesTest, AReceiptOfTheStoreBecomesAPurchase) {
    Start();
    VorlaStore& store = *VorlaStore::Get();
    VorlaStore::Product product;
    product.m_sProductIdentifier = "gems";
    // Two different prices, to show which goes where: the reference price becomes the revenue, the
    // shown price the LocalPrice. Both are texts here and numbers in the event, so 5.90 is written
    // as 5.9.
    product.m_sReferencePrice = "0.99";
    product.m_sPrice = "5.90";
    store.AddProduct(product);
    Told("ProductAnalytics");
    VorlaStore::Receipt receipt{"gems", "7", "data", "data", "signed", true, true};
    store.PurchaseReceiptReceived(receipt);
    // The same receipt again. Two lines are what one purchase makes, so the repeat must add
    // nothing.
    store.PurchaseReceiptReceived(receipt);
    EXPECT_THAT(Told("ProductAnalytics"),
                ElementsAre(HasSubstr(R"("revenue":0.99)"), HasSubstr(R"("LocalPrice":5.9)")));
}

TEST_F(StrategiesTest, WithoutProductAnalyticsTheOthersGoOn) {
    // Set before Start, in which the service is created. Not even the session start may turn up in
    // its log afterwards, while the others work as usual.
    m_world.Service<Phone>().SetNext("ProductAnalytics.Create", "fail");
    Start();
    VorlaAnalytics::Log("event");
    EXPECT_THAT(Told("ProductAnalytics"), IsEmpty());
    EXPECT_THAT(Told("AppAnalytics"), Contains(HasSubstr("event")));
}

TEST_F(StrategiesTest, LinksAndFailuresReachWhoeverComesLate) {
    auto& phone = m_world.Service<Phone>();
    // Both outcomes are scripted before Init, and attribution isn't started by itself, so the
    // listener below is added long after the session began.
    phone.SetNext("InstallAttribution.GetConversion", "fail NoNetwork");
    phone.SetNext("InstallAttribution.OpenLink", R"({"c": "Summer", "af_sub1": "a", "af_sub5": "b"})");
    Object::Create("Links").Add<LogDeepLink>();
    VorlaCore::Create();
    VorlaAnalytics& analytics = *VorlaAnalytics::Create();
    analytics.Init({.Modules = AnalyticsModules(),
                    .AttributionProvider = MakeAttributionProvider(),
                    .AutoInitializeAttribution = false});
    VorlaAnalytics::StartSession();
    Wait(1.5);
    std::vector<std::string> heard;
    analytics.OnConversionDataReceived.Add([&](bool succeeded, const ValueMap& data) {
        heard.push_back((succeeded ? "knows " : "failed ") + ToJson(data));
    });
    analytics.InitAttribution();
    // No frame runs between InitAttribution and this check, so the failure has to reach the late
    // listener inside that call.
    EXPECT_THAT(heard, ElementsAre(R"(failed {"error":"NoNetwork"})"));
    // The link's "c" becomes the campaign and af_sub1 a numbered parameter. The whole line is
    // compared, so af_sub5 must not appear in the event.
    EXPECT_THAT(
        Told("ProductAnalytics"),
        Contains(R"({"event":"DeepLink.Received","properties":{"Campaign":"Summer","SubscriberParameter 1":"a"}})"));
}

// An exception that was caught and logged must leave one record in the crash reports, with its
// message in it.
TEST_F(StrategiesTest, WhatTheGameSurvivesIsRecorded) {
    Start();
    LogException("a test", std::runtime_error("the wheel came off"));
    EXPECT_THAT(Told("CrashReports"), ElementsAre(HasSubstr("the wheel came off")));
}

TEST_F(StrategiesTest, ACrashLeavesAReportForTheNextStart) {
    // The block runs in a process of its own, so its world, user and log lines are lost with it.
    // What passes to this process is the report on disk. The check for SIGABRT also makes sure
    // that writing the report doesn't keep the process from dying of the signal.
    EXPECT_EXIT(
        {
            Start();
            VorlaAnalytics::SetUserID("zest");
            LogWarning("the bridge creaks");
            VorlaAnalytics::Log("Race.Finished", VorlaAnalytics::Parameters{{"TrackName", "Canyon03"}});
            std::abort();
        },
        testing::KilledBySignal(SIGABRT), "");
    ASSERT_TRUE(m_phone.Has("phone/crash-report.txt"));
    // This start takes the report in and removes the file, so that it isn't told twice.
    Start();
    LogInfo("the next start");
    EXPECT_FALSE(m_phone.Has("phone/crash-report.txt"));
    // One crash makes one record, which gathers the signal, the user, the event's parameter and
    // the last log lines. The plain info line above adds no record.
    EXPECT_THAT(
        Told("CrashReports"),
        ElementsAre(AllOf(HasSubstr("signal 06"), HasSubstr("user zest"), HasSubstr("TrackName = Canyon03"),
                          HasSubstr("Warning: the bridge creaks"), HasSubstr("Analytics Event: Race.Finished"))));
}

// Somebody once ran the game as another user. What is logged about it goes to the very reports that are being read.
TEST_F(StrategiesTest, AReportThatCannotBeReadHoldsNobodyUp) {
    // Writing a file below that path makes a folder of crash-report.txt, and removing the file
    // leaves the folder empty. Something then exists there that can't be read as a file.
    m_phone.Write("phone/crash-report.txt/in the way", "");
    std::filesystem::remove(m_phone.File("phone/crash-report.txt/in the way"));
    Start();
    LogWarning("the next start");
    EXPECT_THAT(m_phone.Logged(), Contains(HasSubstr("crash-report.txt' can't be read")));
    EXPECT_FALSE(m_phone.Has("phone/crash-report.txt")) << "it would be in the way of the next one";
}

// --- Settings

struct SettingsCase {
    const char* name;
    std::vector<const char*> records;  // "Platform Build Name"
    HostKind host;
    // An index into records.
    int chosen;  // -1: none
};
class ChosenSettings : public testing::TestWithParam<SettingsCase> {};

TEST_P(ChosenSettings, FitPlatformAndBuildBest) {
    TestPhone phone;
    // The destructor of TestPhone puts the old host back, so the kind doesn't leak into other
    // tests.
    TheHost().kind = GetParam().host;
    std::vector<AnalyticsProviderConfiguration> records;
    for (const std::string text : GetParam().records) {
        // For "Android Any Service" the spaces are at 7 and 11, so the build is the 3 characters
        // from 8 and the name starts at 12. The enum names must exist, as the results are
        // dereferenced unchecked.
        const size_t first = text.find(' '), second = text.find(' ', first + 1);
        AnalyticsProviderConfiguration& one = records.emplace_back();
        one.Platform = *EnumFromName<AnalyticsProviderConfiguration::PlatformType>(text.substr(0, first));
        one.BuildConfiguration =
            *EnumFromName<AnalyticsProviderConfiguration::BuildType>(text.substr(first + 1, second - first - 1));
        one.ProviderName = text.substr(second + 1);
    }
    // Pointers are taken once the records are complete, because emplace_back may move them. The
    // comparison is by address, which tells two equal records apart.
    std::vector<const AnalyticsProviderConfiguration*> all;
    for (const auto& one : records) all.push_back(&one);
    const auto* expected = GetParam().chosen < 0 ? nullptr : &records[static_cast<size_t>(GetParam().chosen)];
    EXPECT_EQ(ChooseSettings(all, "Service"), expected);
}

// On a device the Android and Release records fit, and a matching platform counts for more than a
// matching build. Between equals the first wins, here index 1, since index 0 has another name. A
// development record isn't chosen on a device, and names are compared with their case, so
// "service" doesn't stand in for "Service" and nothing is left. In the editor the Android record
// doesn't fit, and Editor goes before Any.
INSTANTIATE_TEST_SUITE_P(
    Analytics, ChosenSettings,
    testing::Values(
        SettingsCase{
            "Exact", {"Any Any Service", "Android Any Service", "Android Release Service"}, HostKind::Device, 2},
        SettingsCase{"PlatformBeforeBuild", {"Any Release Service", "Android Any Service"}, HostKind::Device, 1},
        SettingsCase{"FirstOfEquals", {"Any Any Other", "Any Any Service", "Any Any Service"}, HostKind::Device, 1},
        SettingsCase{"NeverDevelopment", {"Android Development Service", "Any Any service"}, HostKind::Device, -1},
        SettingsCase{
            "Editor", {"Android Release Service", "Any Any Service", "Editor Any Service"}, HostKind::Editor, 2}),
    [](const auto& row) { return row.param.name; });

}  // namespace
