#pragma once

#include <string>

#include "engine/base/Json.h"
#include "platform/TestPhone.h"

// A message for the inbox, as the campaign server sends it.
inline ValueMap Letter(const std::string& id, int day, int gems) {
    return {
        {"id", id},
        {"name", id},
        {"campaignVersion", 1},
        {"intent", "InboxMessage"},
        {"ctaType", "None"},
        {"scheduleType", "Continuous"},
        {"messageActive", true},
        {"timeActivated", 1767254400000 + int64_t{day} * 86400000},
        {"customData", gems ? R"({"currencyType": "Premium", "currencyAmount": )" + std::to_string(gems) + "}" : ""},
        {"messageLocales", ValueMap{{"titleen", "About " + id}, {"en", "All of it"}, {"buttonen", "Read"}}}};
}

// The next time that the game asks for messages, it gets these. `values` are others that are changed from afar.
inline void SendLetters(const TestPhone& phone, const ValueList& letters, ValueMap values = {}) {
    for (const Value& letter : letters) values["QNCampaign" + letter["id"].AsText()] = letter["id"];
    phone.Write("phone/remote-values.json", ToJson(values));
    phone.Write("phone/campaigns.json", ToJson(letters));
}
