// The client that has parents asked, against answers as its service gives them.
#include <gmock/gmock.h>

#include "engine/base/Clock.h"
#include "engine/base/Json.h"
#include "engine/scene/World.h"
#include "foundation/EventRouter.h"
#include "platform/TestPhone.h"
#include "platform/backend/VorlaBackend_KWS.h"
#include "platform/core/VorlaCore.h"
#include "ui/framework/ScreenNames.h"

using testing::Contains;
using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace {

// Setters and getters share the fields, so what the client stores is what it reads at its next
// question. The three reactions only leave a word in heard, in the order they come.
struct Child : IKwsPlayer {
    std::string id, email;
    bool isFree = false, isPermitted = false;
    std::vector<std::string> heard;

    std::string KwsUserId() const override { return id; }
    void SetKwsUserId(const std::string& newId) override { id = newId; }
    std::string KwsParentEmail() const override { return email; }
    void SetKwsParentEmail(const std::string& newEmail) override { email = newEmail; }
    bool MayPlayWithoutPermission() const override { return isFree; }
    bool HasParentalPermission() const override { return isPermitted; }
    void OnPermissionGranted() override { heard.push_back("granted"); }
    void OnPermissionRequired() override { heard.push_back("required"); }
    void GoToHighway() override { heard.push_back("drives"); }
};

struct AgeVerification : testing::Test {
    TestPhone phone;
    TestClock clock;
    World world;
    Child child;
    std::vector<HttpRequest> requests;
    std::map<std::string, Http::Answer> answers{
        {"/oauth/token", {200, R"({"access_token": "secret-1"})"}}};  // by the path's end
    std::vector<KwsState> states;

    AgeVerification() {
        VorlaCore::Create();
        // The client gets the address of child, which is why tests overwrite that one object
        // instead of making another.
        VorlaBackend_KWS::SetPlayer(&child);
        VorlaBackend_KWS::Get()->OnKwsProcessFinished.Add([this](KwsState state) { states.push_back(state); });
        world.Service<Http>().AnswerAll([this](const HttpRequest& request) {
            requests.push_back(request);
            // The slash in front matters: a url that ends in /request-permissions doesn't end in
            // /permissions, so the order of the map decides nothing here.
            for (const auto& [path, answer] : answers) {
                if (request.url.ends_with(path)) return answer;
            }
            // A path without an entry gets 404, and for /permissions that means the child's id is
            // dropped.
            return Http::Answer{404};
        });
    }
    // Twenty frames of 0.02 s have to be enough for a token and the requests that follow it, as
    // nothing here waits for a condition.
    void Run(const std::function<void()>& ask) {
        ask();
        for (int i = 0; i < 20; ++i) world.Frame(0.02);
    }
    // Gives the last part of each url and forgets the requests, so that the next call tells only
    // of newer ones.
    std::vector<std::string> Asked() {
        std::vector<std::string> paths;
        for (const HttpRequest& request : requests) paths.push_back(request.url.substr(request.url.rfind('/')));
        requests.clear();
        return paths;
    }
};

TEST_F(AgeVerification, AnswersOfTheServiceDecide) {
    struct Case {
        const char* name;
        int status;
        const char* answer;
        bool isOnBoot, isFree;
        std::vector<std::string> heard;
        bool isKept;  // the child's id
        bool isPermitted = false;
    };
    // A yes that is already known lets the child drive without granting again. An answer without
    // the key counts as a no, while a 500 leaves an earlier permission in force. A no at the start
    // stays silent; later it asks for permission, unless the child may play without one. Only the
    // 404 costs the id.
    for (const Case& c :
         {Case{"Yes", 200, R"({"zoderaz2udirod": true})", false, false, {"granted"}, true},
          Case{"YesAtTheStart", 200, R"({"zoderaz2udirod": true})", true, false, {"granted"}, true},
          Case{"TheSameYesAgain", 200, R"({"zoderaz2udirod": true})", false, false, {"drives"}, true, true},
          Case{"TakenBack", 200, "{}", false, false, {"required"}, true, true},
          Case{"BrokenAfterAYes", 500, "", false, false, {"drives"}, true, true},
          Case{"No", 200, R"({"zoderaz2udirod": false})", false, false, {"required"}, true},
          Case{"NoAtTheStart", 200, R"({"zoderaz2udirod": false})", true, false, {}, true},
          Case{"NoButOpenToAll", 200, R"({"zoderaz2udirod": false})", false, true, {"drives"}, true},
          Case{"Forgotten", 404, "", false, false, {"required"}, false},
          Case{"Broken", 500, "", false, false, {}, true}, Case{"NoJson", 200, "<html>", false, false, {}, true}}) {
        child = Child();
        // Slashes and dots in the id must arrive encoded, so that it remains one part of the path
        // and can't lead to user 8.
        child.id = "7/../8";
        child.isFree = c.isFree;
        child.isPermitted = c.isPermitted;
        answers["/permissions"] = {c.status, c.answer};
        Run([&] { VorlaBackend_KWS::CheckKwsPermissions(c.isOnBoot); });
        EXPECT_EQ(child.heard, c.heard) << c.name;
        EXPECT_EQ(!child.id.empty(), c.isKept) << c.name;
        EXPECT_THAT(requests.back().url, HasSubstr("/users/7%2F%2E%2E%2F8/permissions"));
    }
}

TEST_F(AgeVerification, AFailedTokenForgetsNobody) {
    // A 404 to /permissions would clear this id, but here it is the token that isn't found, and
    // that says nothing about the child.
    child.id = "7";
    answers["/oauth/token"] = {404};
    answers["/permissions"] = {401};
    Run([] { VorlaBackend_KWS::CheckKwsPermissions(false); });
    EXPECT_EQ(child.id, "7");
}

TEST_F(AgeVerification, ATokenLastsADay) {
    child.id = "7";
    answers["/permissions"] = {200, "{}"};
    // The hours add up to 0, 23 and 25. The last check comes only two hours after the one before,
    // so a token's day counts from when it was fetched, not from its last use.
    const auto check = [&](double hours) {
        clock.Advance(hours * 3600);
        Run([] { VorlaBackend_KWS::CheckKwsPermissions(true); });
        return Asked();
    };
    EXPECT_THAT(check(0), ElementsAre("/token", "/permissions"));
    EXPECT_THAT(check(23), ElementsAre("/permissions"));
    EXPECT_THAT(check(2), ElementsAre("/token", "/permissions"));
}

TEST_F(AgeVerification, AParentIsWrittenToAndStaysUnknownToTheLog) {
    const std::string email = "anna@example.com";
    answers["/users"] = {201, R"({"id": 123, "parentEmail": "anna@example.com"})"};
    // A child without an id is created through /users, and the number 123 is kept as text. With
    // that id, the later calls go to the two paths below instead.
    Run([&] { VorlaBackend_KWS::SendEmail(email); });
    EXPECT_EQ(child.id, "123");
    EXPECT_EQ(child.email, email);
    const Value body = ParseJson(*requests.back().body);
    EXPECT_EQ(body["parentEmail"].AsText(), email);
    EXPECT_EQ(body["permissions"].AsText(), R"(["zoderaz2udirod"])") << "a text that holds JSON";

    // Once more: another address, then one that a parent has answered from.
    answers["/update-parent-email"] = {204};
    answers["/request-permissions"] = {204};
    Run([&] { VorlaBackend_KWS::SendEmail("bert@example.com"); });
    EXPECT_EQ(child.email, "bert@example.com");
    // The refusal itself quotes the address, so the check of the log at the end covers the texts
    // of errors too.
    answers["/update-parent-email"] = {409, "bert@example.com has answered"};
    Run([&] { VorlaBackend_KWS::SendEmail(email); });
    EXPECT_THAT(states, ElementsAre(KwsState::SUCCESS, KwsState::SUCCESS, KwsState::PARENT_VERIFIED_ERROR));

    // Whatever goes wrong, the child hears that nobody was written to.
    states.clear();
    // Without an id each round goes through /users again. The five answers are no status at all,
    // two refusals, and two successes that bring no id.
    child.id.clear();
    for (const Http::Answer& answer : {Http::Answer{0}, {500}, {401}, {201, "{}"}, {201, "<html>"}}) {
        answers["/users"] = answer;
        Run([&] { VorlaBackend_KWS::SendEmail(email); });
    }
    EXPECT_EQ(states, std::vector(5, KwsState::NOT_SENT_ERROR));

    const auto log = phone.Logged();
    // A masked address has to be there, or a log that says nothing at all would pass the checks
    // below.
    EXPECT_THAT(log, Contains(HasSubstr("a***@example.com")));
    for (const char* secret : {"anna@", "bert@", "secret-1", "client_secret"})
        EXPECT_THAT(log, Each(Not(HasSubstr(secret))));
}

}  // namespace
