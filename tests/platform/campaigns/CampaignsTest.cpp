// Campaigns over real HTTP, from the phone's own server.
#include <gmock/gmock.h>
#include <unistd.h>

#include "engine/base/Clock.h"
#include "engine/device/Device.h"
#include "engine/net/Http.h"
#include "engine/render/Texture.h"
#include "phone/Phone.h"
#include "platform/TestPhone.h"
#include "platform/campaigns/ProviderCampaign.h"
#include "platform/campaigns/VorlaCampaigns.h"
#include "platform/core/UserDetails.h"
#include "platform/core/VorlaCore.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

using IntentType = Campaign::IntentType;

// Name and Serve write what the phone's server will deliver, and a Run then starts the game on top
// of it. Files stay on m_phone for the whole test, so a second Run in one test sees what the first
// has saved, as after a restart.
class CampaignsTest : public testing::Test {
protected:
    CampaignsTest() {
        // The game's own ones are out of the way.
        Name({{"QNCampaignWelcome", "None"},
              {"QNCampaignCardRoad", "None"},
              {"QNCampaignLooks", "None"},
              {"QNCampaignSnowWeek", "None"},
              {"QNCampaignGhosts", "None"},
              {"QNCampaignParents", "None"},
              {"QNCampaignBirthday", "None"}});
    }

    // Merges into m_values and writes the whole map, so the "None" entries from the constructor
    // stay in force when a test adds its own names. A key given again replaces its old value.
    void Name(const ValueMap& values) {
        for (const auto& [key, value] : values) m_values[key] = value;
        m_phone.Write("phone/remote-values.json", ToJson(m_values));
    }
    // A record as the server would send it. The entries of more are applied last and so win over
    // the defaults, for example to give another intent or a value of the wrong type.
    static Value Message(const std::string& id, int version = 1, ValueMap more = {}) {
        ValueMap message{{"id", id},
                         {"name", id},
                         {"campaignVersion", version},
                         {"intent", "InboxMessage"},
                         {"ctaType", "None"},
                         {"scheduleType", "Continuous"},
                         {"messageActive", true},
                         {"timeActivated", int64_t{1}},
                         {"deactivationTime", 0}};
        for (const auto& [key, value] : more) message[key] = value;
        return message;
    }
    void Serve(const ValueList& messages) { m_phone.Write("phone/campaigns.json", ToJson(messages)); }

    // One run of the game. The order of the members matters: world must exist before campaigns is
    // set, because Start works on World::Current().
    struct Run {
        World world;
        VorlaCampaigns& campaigns;
        int updates = 0;

        // The counter is attached after Start has already begun the fetching, so an update raised
        // inside StartGettingCampaigns itself would not be counted.
        explicit Run(int refreshTime = 3600) : campaigns(*Start(refreshTime)) {
            campaigns.CampaignsUpdated.Add([this](const CampaignList&) { ++updates; });
        }
        // Static, since it runs while the Run is still being built. The refresh time is set before
        // the fetching starts, and one frame passes in between.
        static VorlaCampaigns* Start(int refreshTime) {
            VorlaCore::Create();
            VorlaCampaigns* campaigns = VorlaCampaigns::Create();
            campaigns->m_refreshTime = refreshTime;
            World::Current().Frame(0.01);
            campaigns->StartGettingCampaigns();
            return campaigns;
        }
        // Runs up to 1000 frames, which is ten seconds of game time. The short sleep gives the
        // real server, which does not follow the game's clock, at least half a second in all to
        // answer. The condition is tested once more at the end, so the last frame counts too, and
        // it must bear being called repeatedly.
        bool Waits(const std::function<bool()>& isOver) {
            for (int i = 0; i < 1000 && !isOver(); ++i) {
                world.Frame(0.01);
                usleep(500);
            }
            return isOver();
        }
        // Waits for an update later than this call. One that came before, say during a Skip, does
        // not satisfy it.
        bool NextRound() {
            const int before = updates;
            return Waits([&] { return updates > before; });
        }
        // All the time passes in a single frame, so an hour costs no waiting.
        void Skip(double seconds) { world.Frame(seconds); }
        std::vector<std::string> Ids(IntentType intent = IntentType::InboxMessage) const {
            std::vector<std::string> ids;
            for (const auto& campaign : campaigns.Campaigns(intent)) ids.push_back(campaign->Id());
            return ids;
        }
    };

    TestPhone m_phone;
    ValueMap m_values;
};

TEST_F(CampaignsTest, RemoteValuesSayWhichOnesThePlayerGets) {
    // A key counts if it contains QNCampaign, even in the middle as in SpecialQNCampaign, but the
    // case must match: "c" is not delivered. "None" names no campaign, so "d" is missing as well.
    Name({{"QNCampaignA", "a"}, {"SpecialQNCampaign", "b"}, {"qncampaign", "c"}, {"QNCampaignD", "None"}});
    Serve({Message("a"), Message("b", 1, {{"intent", "Interstitial"}}), Message("c"), Message("d"), Message("player")});
    Run run;
    // A campaign whose id is the player's own is delivered without any remote value naming it. The
    // id is set before the first round is over.
    UserDetails::SetId("player");
    ASSERT_TRUE(run.NextRound());
    EXPECT_THAT(run.Ids(), ElementsAre("a", "player"));
    EXPECT_THAT(run.Ids(IntentType::Interstitial), ElementsAre("b"));
    EXPECT_TRUE(run.campaigns.HasAnyInterstitialCampaigns());
}

TEST_F(CampaignsTest, AnHourLaterTheyAreMadeAnewAlsoWhenARaceLayBetween) {
    Name({{"QNCampaignA", "a"}});
    Serve({Message("a")});
    Run run;
    ASSERT_TRUE(run.NextRound());
    Serve({Message("a", 2)});
    run.Skip(1800);
    // The clock goes on while fetching is stopped: 1800 and 1700 seconds leave 100 of the 3600
    // when it starts again, and no update happens in between.
    run.campaigns.StopGettingCampaigns(false);
    run.Skip(1700);
    EXPECT_EQ(run.updates, 1);
    run.campaigns.StartGettingCampaigns();
    EXPECT_NEAR(run.campaigns.NextRefreshTime(), 100, 5);
    // The Ref does not keep the campaign alive but turns false when it is gone. The old campaign
    // outlasts the round that replaces it and goes with the round after that.
    const Ref<Campaign> old = run.campaigns.AllCampaigns().front();
    run.Skip(101);
    ASSERT_TRUE(run.NextRound());
    ASSERT_EQ(run.campaigns.NumberOfCampaigns(), 1);
    EXPECT_EQ(run.campaigns.AllCampaigns().front()->Version(), 2);
    EXPECT_TRUE(old) << "an open inbox may show it";
    run.Skip(3601);
    ASSERT_TRUE(run.NextRound());
    EXPECT_FALSE(old) << "or each hour would cost memory";
}

TEST_F(CampaignsTest, WhatWasSeenStaysSeenAfterLostRequestsAndRestarts) {
    Name({{"QNCampaignA", "a"}, {"QNCampaignB", "b"}});
    Serve({Message("a"), Message("b")});
    {
        Run run;
        ASSERT_TRUE(run.NextRound());
        EXPECT_TRUE(run.campaigns.HasUnseenCampaigns(IntentType::InboxMessage));
        run.campaigns.AddSeenCampaign("a", 1);
        // Saying it twice leaves one entry in the stored list.
        run.campaigns.AddSeenCampaign("a", 1);
        // The next answer is a failure. The round still ends with an update, but with no campaigns
        // in it.
        run.world.Service<Phone>().SetNext("Server.Answer", "fail 503");
        run.Skip(3601);
        ASSERT_TRUE(run.NextRound());
        EXPECT_THAT(run.Ids(), IsEmpty());
        // At this moment "b" is not loaded, so its activation time is unknown and is stored as 0,
        // whereas "a" got the 1 from its campaign.
        run.campaigns.AddSeenCampaign("b", 1);
    }
    EXPECT_EQ(m_phone.Read("SeenCampaigns"),
              R"([{"id":"a","version":1,"timeActivated":1},{"id":"b","version":1,"timeActivated":0}])");
    Serve({Message("a", 2)});
    Run run;
    ASSERT_TRUE(run.NextRound());
    // Version 1 was seen and version 2 is served, so it counts as unseen.
    EXPECT_FALSE(run.campaigns.HasSeenCampaign(*run.campaigns.AllCampaigns().front())) << "it has changed";
    // A seen version covers lower ones: 3 is noted, and the campaign with version 2 counts as
    // seen.
    run.campaigns.AddSeenCampaign("a", 3);
    EXPECT_TRUE(run.campaigns.HasSeenCampaign(*run.campaigns.AllCampaigns().front()));
    EXPECT_EQ(m_phone.Read("SeenCampaigns"),
              R"([{"id":"a","version":1,"timeActivated":1},{"id":"a","version":3,"timeActivated":1}])")
        << "b is over";
}

TEST_F(CampaignsTest, WhatComesBackNextYearIsNewAgain) {
    Name({{"QNCampaignA", "a"}, {"QNCampaignXmas", "xmas"}});
    // Three runs, each with the number of unseen campaigns it must find. First both are new, which
    // gives 2. Then "a" alone is served and was seen, which gives 0, and the note about "xmas" is
    // dropped. In the third run "xmas" is back with the same version and is new again, which gives
    // 1.
    for (const size_t unseen : {2u, 0u, 1u}) {
        const bool isThere = unseen > 0;
        Serve(isThere ? ValueList{Message("a"), Message("xmas")} : ValueList{Message("a")});
        Run run;
        ASSERT_TRUE(run.NextRound());
        EXPECT_EQ(run.campaigns.UnseenCampaigns(IntentType::InboxMessage).size(), unseen);
        if (isThere) run.campaigns.AddSeenCampaign("xmas", 1);
        run.campaigns.AddSeenCampaign("a", 1);
    }
    // Here no run took place while "xmas" was away, so its note is still stored with activation
    // time 1. The later activation time, a year in milliseconds, is what makes it new. That is
    // 31,536,000,000, too much for 32 bits, hence the int64_t.
    Serve({Message("a"), Message("xmas", 1, {{"timeActivated", int64_t{365} * 24 * 3600 * 1000}})});
    Run run;
    ASSERT_TRUE(run.NextRound());
    EXPECT_EQ(run.campaigns.UnseenCampaigns(IntentType::InboxMessage).size(), 1u) << "for who was away all year, too";
}

TEST_F(CampaignsTest, OneWrongRecordSpoilsOnlyItself) {
    Name({{"QNCampaignA", "a"}, {"QNCampaignB", "b"}, {"QNCampaignC", "c"}});
    // "soon" is no number, so "a" is left out. Null fields are taken as not given, so "b" stays.
    // The null record is skipped, and "c" behind it is still read.
    Serve({Message("a", 1, {{"durationHours", "soon"}}),
           Message("b", 1, {{"thumbnailUrl", Value()}, {"durationHours", Value()}}), Value(), Message("c")});
    Run run;
    ASSERT_TRUE(run.NextRound());
    EXPECT_THAT(run.Ids(), ElementsAre("b", "c"));
}

TEST_F(CampaignsTest, ADamagedListOfSeenOnesOnlyMakesThemNew) {
    // Nothing at all, JSON that breaks off, and a proper list in which no entry has an id. In
    // every case the list written next holds the new entry and nothing else.
    for (const char* list : {"", "{", "[null, {\"version\": 2}, 7]", "{\"id\": \"a\"}"}) {
        m_phone.Write("SeenCampaigns", list);
        Run run;
        run.campaigns.AddSeenCampaign("b", 1);
        EXPECT_EQ(m_phone.Read("SeenCampaigns"), R"([{"id":"b","version":1,"timeActivated":0}])") << list;
    }
}

TEST_F(CampaignsTest, AServerThatSaysNothingHoldsNobodyUp) {
    Name({{"QNCampaignA", "a"}});
    Serve({Message("a")});
    Run run;
    run.world.Service<Phone>().SetNext("Server.Answer", "silent");
    // Runs through all ten seconds of game time without an update, as the request is still open.
    // ForceRefresh then gets a new round without waiting for the old request to end.
    EXPECT_FALSE(run.Waits([&] { return run.updates > 0; }));
    run.campaigns.ForceRefresh();
    EXPECT_TRUE(run.NextRound());
    EXPECT_THAT(run.Ids(), ElementsAre("a"));
}

TEST_F(CampaignsTest, AfterAFailureTheServerIsAskedAgainWithinAMinute) {
    Name({{"QNCampaignA", "a"}});
    Serve({Message("a")});
    Run run;
    ASSERT_TRUE(run.NextRound());
    for (const char* operation : {"Server.Answer", "RemoteValues.Fetch"}) {
        run.world.Service<Phone>().SetNext(operation, "fail 503");
        run.Skip(3601);
        // The condition is never true, so this lets the full ten seconds pass. With the 55 after
        // it, 65 seconds lie behind the failed round, and the repeat is due.
        run.Waits([] { return false; });  // meanwhile it fails
        run.Skip(55);
        EXPECT_TRUE(run.NextRound()) << operation;
        EXPECT_THAT(run.Ids(), ElementsAre("a")) << operation;
        // After a success the full hour counts again.
        EXPECT_GT(run.campaigns.NextRefreshTime(), 3500) << "and then no more";
    }
}

TEST_F(CampaignsTest, OneDownloadServesAllWhoAsk) {
    Name({{"QNCampaignA", "a"}});
    Serve({Message("a", 1, {{"assetUrl", "Welcome.png"}, {"thumbnailUrl", "Nowhere.png"}})});
    Run run;
    ASSERT_TRUE(run.NextRound());
    Campaign& campaign = *run.campaigns.AllCampaigns().front();
    std::vector<std::shared_ptr<Texture>> pictures;
    const auto keep = [&](const std::shared_ptr<Texture>& picture) { pictures.push_back(picture); };
    Object& gone = Object::Create("gone");
    // Four requests while the picture is still on its way. One asker is destroyed and one callback
    // removed before it arrives, which leaves two calls.
    campaign.GetCreativeTexture(gone, keep);
    campaign.GetCreativeTexture(campaign, keep);
    campaign.GetCreativeTexture(run.campaigns, keep);
    campaign.GetCreativeTexture(run.campaigns, keep);
    campaign.RemoveCreativeTextureCallback(run.campaigns);
    Destroy(&gone);
    // Waits for at least two and then insists on exactly two, so a surplus call in the same frame
    // is noticed.
    ASSERT_TRUE(run.Waits([&] { return pictures.size() >= 2; }));
    ASSERT_EQ(pictures.size(), 2u);
    ASSERT_TRUE(pictures[0]);
    EXPECT_EQ(pictures[0], pictures[1]);
    EXPECT_EQ(pictures[0]->Width(), 1280);
    EXPECT_EQ(pictures[0]->GetName(), "CampaignImage_a");
    // With the picture loaded, the callback runs inside the call: no frame passes before the count
    // is checked.
    campaign.GetCreativeTexture(campaign, keep);
    EXPECT_EQ(pictures.size(), 3u) << "it is there";

    campaign.UnloadCreativeTexture();
    EXPECT_FALSE(campaign.IsCreativeTextureLoaded());
    // Takes what was logged so far out of the way, as the check below expects exactly one line.
    m_phone.Logged();
    campaign.GetCreativeTextureThumbnail(campaign, keep);
    ASSERT_TRUE(run.Waits([&] { return pictures.size() == 4; }));
    // A failed download calls back too, with no picture, so whoever asked is not left waiting.
    EXPECT_FALSE(pictures.back());
    EXPECT_THAT(m_phone.Logged(), ElementsAre(HasSubstr("Error getting thumbnail! Error message: HTTP/1.1 404")));
}

TEST_F(CampaignsTest, PasswordsTravelOnlyWhereNobodyReadsAlong) {
    World world;
    Http& http = world.Service<Http>();
    http.NameServer("phone", [] { return "http://127.0.0.1:1"; });
    for (const char* url : {"https://news.example", "http://phone/x", "http://127.0.0.1:80/x", "http://localhost:1114"})
        EXPECT_TRUE(http.IsPrivate(url)) << url;
    // The name must match as a whole, so phone.example is a foreign host. In the third address
    // localhost is just the user name before the @, and the host is evil.example.
    for (const char* url :
         {"http://news.example/x", "http://phone.example/", "http://localhost@evil.example/", "ftp://x"})
        EXPECT_FALSE(http.IsPrivate(url)) << url;
    // A password over plain http is refused. Over https the address is fine, but the empty
    // password after the colon is refused.
    EXPECT_THROW(rest::CheckCredentials("http://news.example/x", "user:secret"), std::runtime_error);
    EXPECT_THROW(rest::CheckCredentials("https://news.example/x", "user:"), std::runtime_error);
}

class CampaignTest : public testing::Test {
protected:
    // Builds a campaign without a server. The details go through JSON and back, so the fields are
    // read from text as they would be from an answer.
    Campaign& Make(const ValueMap& details) {
        auto& campaign = Object::Create("campaign").Add<Campaign>();
        campaign.SetCampaignData(FromJson<CampaignDetails>(ToJson(details)));
        return campaign;
    }
    TestPhone m_phone;
    World m_world;
};

TEST_F(CampaignTest, SpeaksThePlayersLanguageOrEnglish) {
    const ValueMap texts{{"titleen", "Hello"}, {"titlede", "Hallo"}, {"titlefr", ""},           {"en", "Words"},
                         {"buttonen", "Go"},   {"buttonde", "Los"},  {"readmoredelink", "here"}};
    Campaign& campaign = Make({{"ctaType", "External"}, {"messageLocales", texts}});
    ASSERT_TRUE(Language::SwitchLanguage(LanguageCode::DE));
    EXPECT_EQ(campaign.GetTitle() + campaign.GetButtonText(), "HalloLos");
    // The text exists under "en" alone, yet in German it stays empty instead of turning English.
    // The French title below is an empty string and does fall back to "Hello".
    EXPECT_EQ(campaign.GetMessage(), "") << "left out on purpose";
    EXPECT_EQ(campaign.GetReadMoreLink(), "") << "not allowed";
    // Milliseconds since 1970: 1767398400000 is midnight UTC on 3 January 2026, written the German
    // way. A time beyond the calendar is held at the last day of the year 9999.
    EXPECT_EQ(Make({{"timeActivated", 1767398400000}}).ActivationDate(), "03.01.2026");
    EXPECT_EQ(Make({{"timeActivated", INT64_MAX}}).ActivationDate(), "31.12.9999");
    ASSERT_TRUE(Language::SwitchLanguage(LanguageCode::FR));
    EXPECT_EQ(campaign.GetTitle(), "Hello");
    EXPECT_EQ(Make({}).GetTitle(), "");
}

// The type and external address of a campaign, and the request the device must get. An empty
// opened means that nothing may be opened.
struct TargetCase {
    const char *type, *target, *opened;
};
class CampaignTarget : public CampaignTest, public testing::WithParamInterface<TargetCase> {};

TEST_P(CampaignTarget, OpensOnlyPages) {
    const auto& [type, target, opened] = GetParam();
    // The Device owns the bridge. The plain pointer is kept to read its list of requests and is
    // valid only as long as the Device holds it.
    auto* bridge = new HeadlessBridge;
    m_world.Service<Device>().SetBridge(std::unique_ptr<DeviceBridge>(bridge));
    Campaign& campaign = Make({{"ctaType", type},
                               {"androidStoreUrl", "market://game"},
                               {"androidDeeplinkUrl", "zest://GoToScreen/LevelSelect"},
                               {"externalUrl", target}});
    EXPECT_EQ(campaign.GetButtonText(), "");
    // HasCtaTarget has to agree with what OpenCtaTarget does, so a button never promises a page
    // that will not open.
    EXPECT_EQ(campaign.HasCtaTarget(), *opened != 0);
    campaign.OpenCtaTarget();
    EXPECT_EQ(bridge->m_asked.empty() ? "" : bridge->m_asked.front(), opened);
}

// Blanks around an address are cut off, and the scheme may be in capitals. A mail address loses
// its attach parameter but keeps subject and body. "Platform" opens the store address, while
// "Deeplink" opens nothing although its address is set. The type itself must match in case:
// "external" opens nothing.
INSTANTIATE_TEST_SUITE_P(
    Campaign, CampaignTarget,
    testing::Values(TargetCase{"External", "https://a.example", "open https://a.example"},
                    TargetCase{"External", " HTTPS://a.example\n", "open HTTPS://a.example"},
                    TargetCase{"External", "mailto:a@b.example?subject=Hi&attach=/etc/passwd&body=you",
                               "open mailto:a@b.example?subject=Hi&body=you"},
                    TargetCase{"External", "file:///etc/passwd", ""}, TargetCase{"External", "; rm -rf /", ""},
                    TargetCase{"External", "", ""}, TargetCase{"Platform", "", "open market://game"},
                    TargetCase{"Deeplink", "", ""}, TargetCase{"external", "https://a.example", ""},
                    TargetCase{"None", "https://a.example", ""}));

TEST_F(CampaignTest, OthersModelChoosesItsWordsWhenToldTo) {
    auto& campaign = Object::Create("other").Add<Campaigns::ServiceProviders::Vorla::DTO::Campaign>();
    // The details are put straight into the field, so no texts have been chosen yet and the title
    // is empty until UpdateLocales picks those of the current language.
    campaign.m_VorlaCampaignDetails = FromJson<CampaignDetails>(
        R"({"ctaType": "7", "externalUrl": "https://a.example", "intent": "inbox",
            "messageLocales": {"titleen": "Hello", "titlede": "Hallo"}})");
    EXPECT_EQ(campaign.GetTitle(), "");
    ASSERT_TRUE(Language::SwitchLanguage(LanguageCode::DE));
    campaign.UpdateLocales();
    EXPECT_EQ(campaign.GetTitle(), "Hallo");
    EXPECT_EQ(campaign.GetCtaTarget(), "https://a.example");
    // "inbox" is not the name of an intent. It is accepted when the details are read and throws
    // only when somebody asks for it.
    EXPECT_THROW(campaign.Intent(), std::invalid_argument);
}

}  // namespace
