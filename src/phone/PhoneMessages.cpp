/*
 * Finds the words for a simulated message and shows them as a toast. ReadPhoneMessage takes the
 * message from the outcome's data or looks its id up in the file, and Read then picks one language
 * for each text.
 */
#include "phone/PhoneMessages.h"

#include "engine/base/Files.h"
#include "engine/base/Json.h"
#include "engine/device/HostInfo.h"
#include "engine/render/Sprite.h"
#include "engine/scene/Resources.h"
#include "engine/ui/UIImage.h"
#include "phone/PhoneWindow.h"

namespace {

// One text for all, or one by language: {"EN": "Hello", "PT-BR": "Olá"}.
std::string InOwnLanguage(const Value& text) {
    if (!text.IsMap()) return text.AsText();
    for (const auto& [language, words] : *text.Map()) {
        const std::string_view own = TheHost().language;
        // Only the first two letters count, and the keys must be in capitals: "pt" takes "PT-BR".
        // An own language of any other length falls through to "EN".
        const bool isOwn = own.size() == 2 && language.size() >= 2 && std::toupper(own[0]) == language[0] &&
                           std::toupper(own[1]) == language[1];
        if (isOwn) return words.AsText();
    }
    return text["EN"].AsText();
}

PhoneMessage Read(const Value& value) {
    PhoneMessage message{InOwnLanguage(value["title"]), InOwnLanguage(value["body"]), value["picture"].AsText(), {}};
    // Without a map under "data" the message simply carries none.
    if (const ValueMap* data = value["data"].Map()) {
        for (const auto& [key, text] : *data) message.data[key] = InOwnLanguage(text);
    }
    return message;
}

}  // namespace

PhoneMessage ReadPhoneMessage(const std::string& list, const Outcome& outcome) {
    if (outcome.code.empty()) return Read(outcome.data);
    const std::string file = AssetFolder() + "/phone/notifications/notifications.json";
    // A missing file counts as an empty one, so it ends in the throw below.
    const Value content = ParseContentJson(ReadFile(file).value_or("{}"), file);
    for (size_t i = 0; i < content[list].Size(); ++i) {
        if (content[list][i]["id"].AsText() == outcome.code) return Read(content[list][i]);
    }
    throw std::runtime_error("notifications.json has no message '" + outcome.code + "' under '" + list + "'");
}

void ShowToast(Phone& phone, const PhoneOperation& operation, const std::string& title, const std::string& body,
               const std::string& picture, std::function<void()> onPressed) {
    PhoneQuestion toast{.window = "PhoneToast", .texts = {{"titleText", title}, {"bodyText", body}}};
    // Its outcome doesn't tell: where nobody sits at the screen, all goes well.
    toast.prepare = [picture, onPressed = std::move(onPressed)](PhoneWindow& window) {
        // PhoneKey drops clicks until the window has arrived, so onPressed can't run before that.
        if (onPressed) window.GetObject().FindInTree("toast")->Find<PhoneKey>()->m_onClick.Add(onPressed);
        const Object* icon = window.GetObject().FindInTree("icon");
        // An unknown picture leaves the icon as the window's template has it.
        if (icon && !picture.empty() && Sprite::Exists(picture))
            icon->Find<UIImage>()->SetSprite(Sprite::Find(picture));
    };
    phone.Begin(operation, std::move(toast), [](const Outcome&) {});
}
