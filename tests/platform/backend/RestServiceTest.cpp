/*
 * Sends REST requests to an HTTP service that answers from memory, and compares the text that goes
 * out and the value that comes back. The answering function notes url, body and content type in
 * m_sent and returns whatever m_answer holds at that moment, so a test sets m_answer before it
 * asks. Requests are routines on m_owner and move on with the frames of m_world, three of which
 * follow every start.
 */
#include <gmock/gmock.h>

#include "platform/TestPhone.h"
#include "platform/backend/services/RestService.h"
#include "platform/core/VorlaCore.h"

using testing::ElementsAre;

namespace {

struct Rank {
    int32_t place = 0;
    FIELDS(place)
};

class RestServiceTest : public testing::Test {
protected:
    RestServiceTest() {
        VorlaCore::Create();
        m_world.Service<Http>().AnswerAll([this](const HttpRequest& request) {
            const std::string* type = request.headers.Find("Content-Type");
            m_sent.push_back(request.url + " " + request.body.value_or("") + (type ? " " + *type : ""));
            return m_answer;
        });
    }
    template <class Service>
    int Ask(RestHeaders headers = {}) {
        // Stays -1 if the callback is never called, which tells that case from the 0 of a default
        // Rank.
        int place = -1;
        const std::function<void(const Rank&)> keep = [&](const Rank& rank) { place = rank.place; };
        m_owner.StartRoutine(Service::template GetRequest<Rank>("http://a/x", {{"a b", 1}, {"c", {}}}, keep, headers));
        for (int i = 0; i < 3; ++i) m_world.Frame(0.02);
        return place;
    }
    TestPhone m_phone;
    World m_world;
    Component& m_owner = Object::Create("owner").Add<DontDestroy>();
    std::vector<std::string> m_sent;
    Http::Answer m_answer{.body = R"({"place": 3})"};
};

TEST_F(RestServiceTest, AsksWithParametersAndReadsTheAnswer) {
    EXPECT_EQ(Ask<RestService>(), 3);
    EXPECT_EQ(Ask<RestService>(HttpHeaders{{"Authorization", " Basic x"}}), 3);
    // An empty parameter still gives "c=", and the space after it stands before an empty body.
    // With headers passed in, a content type follows after a second space.
    EXPECT_THAT(m_sent, ElementsAre("http://a/x?a%20b=1&c= ", "http://a/x?a%20b=1&c=  application/json"));
    m_answer = {.status = 404, .body = R"({"place": 4})"};
    // On a 404 this service hands over a default Rank, whose place is 0, while the other one below
    // reads the body all the same and gets 4.
    EXPECT_EQ(Ask<RestService>(), 0);
    EXPECT_EQ(Ask<Code::Vorla::RestService>(), 4) << "what a refusal says";
    m_answer = {.body = "<html>"};
    EXPECT_EQ(Ask<RestService>(), 0);
}

TEST_F(RestServiceTest, SendsOnlyWhatThereIs) {
    std::vector<bool> done;
    const auto post = [&](const Value& payload) {
        const std::function<void(const RestService::ServerResponse<Rank>&)> keep = [&](const auto& response) {
            done.push_back(response.Success);
        };
        m_owner.StartRoutine(RestService::Post<Rank>("http://a/x", payload, keep));
        for (int i = 0; i < 3; ++i) m_world.Frame(0.02);
    };
    // An empty payload sends nothing and calls nobody back: both lists below hold two entries for
    // three posts. An empty map is a payload and travels as {}.
    post({});
    post(ValueMap{{"name", "Zest"}});
    m_answer = {.status = 0};
    post(ValueMap{});
    EXPECT_THAT(m_sent, ElementsAre(R"(http://a/x {"name":"Zest"})", "http://a/x {}"));
    EXPECT_THAT(done, ElementsAre(true, false));
}

}  // namespace
