/*
 * Tests the phone that stands in for a real one: its services answer as a script in outcomes.json
 * or a call to SetNext tells them, and otherwise succeed. A script's outcomes are used in turn,
 * one for each request, and answers arrive while frames run. The network follows the same script,
 * and what services save or log is still there in the next world. The last tests send HTTP calls
 * to the phone's own server, which answers from handlers and from files.
 */
#include <gmock/gmock.h>

#include "engine/device/Device.h"
#include "engine/net/Http.h"
#include "engine/scene/World.h"
#include "phone/AppPlatform.h"
#include "phone/Network.h"
#include "phone/Phone.h"
#include "phone/PhoneServer.h"
#include "platform/TestPhone.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

class PhoneTest : public testing::Test {
protected:
    // What the check answered within a second.
    std::vector<std::string> Check(World& world, double timeout = 0) {
        auto& phone = world.Service<Phone>();
        // Writes to the member and not to a local list, because an answer may come after Check has
        // returned and is then found by the next check.
        std::function<void(const DependencyStatus&)> onAnswer = [&](DependencyStatus status) {
            m_answers.push_back(EnumName(status));
        };
        // The wrapped callback answers Unknown by itself when the time is up, and passes on one
        // answer at most.
        if (timeout > 0) onAnswer = WithTimeout(phone, timeout, DependencyStatus::Unknown, onAnswer);
        phone.Get<AppPlatform>().CheckDependencies(onAnswer);
        EXPECT_TRUE(m_answers.empty());  // never inside the call
        Run(world, 1);
        // Hands over the answers and leaves the list empty for the next check.
        return std::exchange(m_answers, {});
    }
    void Run(World& world, double seconds) {
        for (int i = 0; i < seconds * 50; ++i) world.Frame(0.02);
    }

    TestPhone m_phone;
    std::vector<std::string> m_answers;
};

TEST_F(PhoneTest, TheScriptDecidesInTurnAndThenAllIsWell) {
    m_phone.Write("phone/outcomes.json",
                  R"({ "AppPlatform.CheckDependencies": ["fail Outdated", "after 1.5 succeed", "silent"] } // test)");
    World world;
    // Stopped game time must not hold up the answers, since the phone is no part of the game.
    world.SetTimeScale(0);
    EXPECT_THAT(Check(world), ElementsAre("Outdated"));
    // This answer is due after 1.5 s, but a check runs for 1 s. It arrives half a second into the
    // third check, whose own request stays silent. The fourth finds the script used up and
    // succeeds.
    EXPECT_THAT(Check(world), ElementsAre());
    EXPECT_THAT(Check(world), ElementsAre("Available"));  // the late one; this one is silent
    EXPECT_THAT(Check(world), ElementsAre("Available"));
    world.Service<Phone>().SetNext("AppPlatform.CheckDependencies", "cancel");
    EXPECT_THAT(Check(world), ElementsAre("Unknown"));
}

TEST_F(PhoneTest, ATimeoutEndsInOneAnswerWhateverThePhoneDoes) {
    World world;
    // The check runs on past the timeout of 0.5 s, so a second answer from it would be seen.
    EXPECT_THAT(Check(world, 0.5), ElementsAre("Available"));
    world.Service<Phone>().SetNext("AppPlatform.CheckDependencies", "silent");
    EXPECT_THAT(Check(world, 0.5), ElementsAre("Unknown"));
}

TEST_F(PhoneTest, WhatIsWrongInAScriptIsNamedWithItsLineAndTheRestHolds) {
    m_phone.Write("phone/outcomes.json", R"({
        "AppPlatform.CheckDependencies": "explode",
        "AppPlatfrom.CheckDependencies": "fail",
        "Network.Connect": {"when": 3},
        "Network.FindDomain": "fail"
    })");
    World world;
    EXPECT_THAT(Check(world), ElementsAre("Available"));
    EXPECT_FALSE(world.Service<Phone>().Get<Network>().FindsDomain("example.org"));
    EXPECT_THAT(m_phone.Logged(),
                ElementsAre(HasSubstr("outcomes.json:2: 'explode' is no outcome"),
                            HasSubstr("outcomes.json:3: no service of the phone has 'AppPlatfrom.CheckDependencies'"),
                            HasSubstr("outcomes.json:4: 'when' is none of after, outcome and data")));
    // A wrong name in a file is logged, but one in code is a mistake of the programmer and throws.
    EXPECT_THROW(world.Service<Phone>().SetNext("Nobody.Knows", "succeed"), std::runtime_error);
}

TEST_F(PhoneTest, TheNetworkComesAndGoesByTheScript) {
    m_phone.Write("phone/outcomes.json", R"({ "Network.Connect": ["fail", "after 1 succeed Carrier"] })");
    World world;
    auto& phone = world.Service<Phone>();
    const auto& device = world.Service<Device>();
    // Sent while the phone is offline. The call still ends, with status 0, so nobody waits for it
    // in vain.
    const auto call = world.Service<Http>().Send({.url = "http://phone/api/cmp/time"});
    EXPECT_FALSE(device.IsOnline());  // before the first frame
    EXPECT_FALSE(phone.Get<Network>().FindsDomain("example.org"));
    Run(world, 0.5);
    EXPECT_TRUE(call->IsDone());
    EXPECT_EQ(call->Status(), 0);
    // Makes 1.1 s in all, just past the 1 s after which the script lets the network come.
    Run(world, 0.6);
    EXPECT_EQ(device.GetReachability(), Reachability::Carrier);
    EXPECT_TRUE(phone.Get<Network>().FindsDomain("example.org"));
}

TEST_F(PhoneTest, ServicesRememberFromRunToRun) {
    {
        World world;
        // Saved and logged in a world that ends with this block. The second world reads the record
        // back and adds to the same log, so the entries must come out as "a" and then "b", each
        // with its time.
        world.Service<Phone>().Save("store", {{"receipts", ValueList{"a", "b"}}});
        world.Service<Phone>().Log("store", {{"bought", "a"}});
    }
    World world;
    auto& phone = world.Service<Phone>();
    EXPECT_EQ(phone.Load("store").At("receipts").Size(), 2u);
    EXPECT_TRUE(phone.Load("other").IsEmpty());
    phone.Log("store", {{"bought", "b"}});
    const std::vector<Value> logged = phone.Logged("store");
    ASSERT_EQ(logged.size(), 2u);
    EXPECT_EQ(logged[0]["bought"].AsText() + logged[1]["bought"].AsText(), "ab");
    EXPECT_TRUE(logged[0]["time"].AsDateTime().IsSet());
}

class PhoneServerTest : public PhoneTest {
protected:
    // A path is sent to the phone's server under the name "phone"; a full address is used as it
    // is. The frames advance the game, and the short sleeps give the exchange real time, up to 500
    // turns.
    std::shared_ptr<HttpCall> Get(const std::string& path) {
        const std::string server = path.starts_with("http") ? "" : "http://phone";
        auto call = m_world.Service<Http>().Send({.url = server + path});
        for (int i = 0; i < 500 && !call->IsDone(); ++i) {
            m_world.Frame(0.01);
            usleep(1000);
        }
        EXPECT_TRUE(call->IsDone()) << path;
        return call;
    }
    World m_world;
};

TEST_F(PhoneServerTest, AnswersFromServicesAndFiles) {
    auto& phone = m_world.Service<Phone>();
    phone.Server().Answer("/campaigns/", [&](const PhoneServer::Request& request) {
        return PhoneServer::Response{201, "asked for " + request.path, "text/plain"};
    });
    // Files may hold comments; the answer is the plain JSON without them, as the body below shows.
    m_phone.Write("phone/server/api/news.json", "{\"news\": 1  // today\n}");
    m_phone.Write("phone/secret.json", "secret");

    EXPECT_EQ(Get("/campaigns/v1/all")->Body(), "asked for /campaigns/v1/all");
    EXPECT_THAT(Get("/api/cmp/time")->Body(), HasSubstr("serverTime"));
    EXPECT_EQ(Get("/api/news")->Body(), R"({"news":1})");
    EXPECT_EQ(Get("/api/news")->Header("content-type"), "application/json");
    EXPECT_THAT(m_phone.Logged(), IsEmpty());
    // %2e%2e is an encoded "..", which would lead from the server's folder to the secret.json
    // written above. The answer is 404, and the log names the request.
    EXPECT_EQ(Get("/%2e%2e/secret")->Status(), 404);
    EXPECT_THAT(m_phone.Logged(), ElementsAre(HasSubstr("has nothing for")));
    phone.SetNext("Server.Answer", "fail 503");
    EXPECT_EQ(Get("/api/news")->Status(), 503);
}

// Any program on this machine can reach the port.
TEST_F(PhoneServerTest, AnswersNobodyButTheGame) {
    std::string stranger = m_world.Service<Phone>().Server().Address();
    EXPECT_EQ(Get(stranger + "/api/cmp/time")->Status(), 200);
    // Cuts off the last part of the address. With it the server answered 200; without it every
    // path gets 403, even the empty one, whether or not something is there to be served.
    stranger.erase(stranger.rfind('/'));
    for (const char* path : {"/api/cmp/time", "/kws/oauth/token", "/", ""})
        EXPECT_EQ(Get(stranger + path)->Status(), 403) << path;
    EXPECT_THAT(m_phone.Logged(), IsEmpty());
}

TEST_F(PhoneServerTest, EndsThoughSomebodyStillWaits) {
    // The server holds this request without an answer. The real check comes after the last line:
    // the world must shut the server down with the call still open, and a hang there would stop
    // the test.
    m_world.Service<Phone>().SetNext("Server.Answer", "silent");
    const auto call = m_world.Service<Http>().Send({.url = "http://phone/api/cmp/time"});
    for (int i = 0; i < 50; ++i) {
        m_world.Frame(0.01);
        usleep(1000);
    }
    EXPECT_FALSE(call->IsDone());
}

}  // namespace
