// The service that asks parents whether their child may play for prizes, as the
// game sees it: http://phone/kws. The parent's e-mail is a window on this phone.
//
//   "AgeVerification.AskParent": "after 60 succeed"     "fail" is a no, and the child may ask again
#include "engine/base/Json.h"
#include "phone/PhoneServer.h"
#include "phone/PhoneWindow.h"

namespace {

const PhoneOperation k_askParent{"AgeVerification.AskParent", 5};
// The name under which the children are stored on the phone, as a map from id to record.
constexpr const char* k_name = "AgeVerification";
constexpr const char* k_token = "simulated-token";

// Has no methods, since the game reaches this service through the phone's server; the type is what
// PHONE_SERVICE registers it by.
class AgeVerification {};

class SimulatedAgeVerification final : public AgeVerification {
public:
    explicit SimulatedAgeVerification(Phone& phone) : m_phone(phone) {
        phone.Server().Answer("/kws/", [this](const PhoneServer::Request& request) { return Answer(request); });
    }

private:
    using Response = PhoneServer::Response;

    Response Answer(const PhoneServer::Request& request) {
        // Comes before the check of the header, because a caller who asks for the token cannot
        // send it yet.
        if (request.path.ends_with("/oauth/token")) {
            if (request.body.find("grant_type=client_credentials") == std::string::npos) return {400};
            return {200, ToJson(ValueMap{{"access_token", k_token}, {"expires_in", 86400}})};
        }
        if (request.header("Authorization") != std::string("Bearer ") + k_token) return {401};

        // /kws/v2/apps/APP/users/ID/OPERATION
        const size_t users = request.path.find("/users");
        if (users == std::string::npos) return {404};
        // For "/users/7/permissions" the rest is "/7/permissions" and the second slash stands at
        // 2, which gives the id "7" and the operation "/permissions". Nothing after "/users" means
        // a new child, and an id without an operation is a 404.
        const std::string rest = request.path.substr(users + std::string_view("/users").size());
        const Value body = request.body.empty() ? Value() : ParseJson(request.body);
        if (rest.empty()) return Register(body);
        const size_t operation = rest.find('/', 1);
        if (operation == std::string::npos) return {404};
        return AnswerFor(rest.substr(1, operation - 1), rest.substr(operation), body);
    }

    Response Register(const Value& body) {
        ValueMap children = m_phone.Load(k_name);
        // With two children stored the next id is "3". This stays unique only as long as no child
        // is ever removed, and nothing here removes one.
        const std::string id = std::to_string(children.Size() + 1);
        children[id] = ValueMap{{"parentEmail", body["parentEmail"]}, {"permissions", ValueMap()}};
        // Saved before the parent is asked, since the answer looks the child up in the store and
        // is dropped if it is not there.
        m_phone.Save(k_name, children);
        AskParent(id, body["permissions"]);
        return {201, ToJson(ValueMap{{"id", std::stoi(id)}})};
    }

    Response AnswerFor(const std::string& id, const std::string& operation, const Value& body) {
        ValueMap children = m_phone.Load(k_name);
        Value* child = children.Find(id);
        if (!child || !child->IsMap()) return {404};
        // An empty map until a parent has answered, then a yes or no for each permission asked
        // for.
        const Value& permissions = (*child)["permissions"];
        if (operation == "/permissions") return {200, ToJson(permissions)};
        if (operation == "/request-permissions") {
            // The 204 says only that the question is on its way; the game learns the answer by
            // asking for "/permissions" later.
            AskParent(id, body["permissions"]);
            return {204};
        }
        if (operation != "/update-parent-email") return {404};
        if (permissions.Size() > 0) return {409};  // a parent has answered: he stays the one
        (*child->Map())["parentEmail"] = body["parentEmail"];
        m_phone.Save(k_name, children);
        return {204};
    }

    // The list comes as a text in the JSON.
    void AskParent(const std::string& id, const Value& permissions) {
        const Value wanted = permissions.IsText() ? ParseJson(permissions.AsText()) : permissions;
        m_phone.Begin(k_askParent, {.window = "PhoneParentLetter"}, [this, id, wanted](const Outcome& outcome) {
            if (outcome.result == PhoneResult::Cancel) return;  // unread
            // Loaded anew because the parent may take his time: the whole map is saved below, and
            // an older copy would wipe out children or e-mails that were stored meanwhile.
            ValueMap children = m_phone.Load(k_name);
            Value* child = children.Find(id);
            if (!child || !child->IsMap()) return;
            // One answer holds for the whole list: success grants each permission in it, a failure
            // denies each. The new map replaces the former answers instead of adding to them.
            ValueMap answers;
            for (size_t i = 0; i < wanted.Size(); ++i)
                answers[wanted[i].AsText()] = outcome.result == PhoneResult::Succeed;
            (*child->Map())["permissions"] = answers;
            m_phone.Save(k_name, children);
        });
    }

    Phone& m_phone;
};

PHONE_SERVICE(AgeVerification, SimulatedAgeVerification)

}  // namespace
