/*
 * Opens the PhoneShare window with the text and an optional picture, then logs the outcome and, on
 * success, puts the text on the clipboard. The visible flag is raised while the window is prepared
 * and lowered by a timer after the answer, not by the answer itself.
 */
#include "phone/ShareSheet.h"

#include "engine/input/Input.h"
#include "engine/render/Texture.h"
#include "engine/scene/Resources.h"
#include "engine/scene/World.h"
#include "engine/ui/UIImage.h"
#include "phone/PhoneWindow.h"

namespace {

const PhoneOperation k_share{"ShareSheet.Share"};

constexpr double k_glimpse = 0.2;  // s; as long as it counts as seen where nobody looks

class SimulatedShareSheet final : public ShareSheet {
public:
    explicit SimulatedShareSheet(Phone& phone) : m_phone(phone) {}

    void Share(const std::string& text, const std::string& picture) override {
        PhoneQuestion question{.window = "PhoneShare", .texts = {{"messageText", text}}};
        question.prepare = [this, picture](PhoneWindow& window) {
            m_isVisible = true;
            auto* image = window.GetObject().FindInTree("picture")->Find<UIImage>();
            // Without a picture the image keeps the sprite that the window came with.
            if (!picture.empty()) image->SetSprite(Sprite::Find(picture));
        };
        m_phone.Begin(k_share, std::move(question), [this, text](const Outcome& outcome) {
            m_phone.Log("ShareSheet", {{"text", text}, {"result", EnumName(outcome.result)}});
            // Raised again here so that an outcome reached without a prepared window still counts
            // as seen for 0.2 s. A Fail lowers it at once.
            m_isVisible = outcome.result != PhoneResult::Fail;
            m_phone.After(k_glimpse, [this] { m_isVisible = false; });
            if (outcome.result == PhoneResult::Succeed) m_phone.GetWorld().Service<Input>().SetClipboard(text);
        });
    }
    bool IsVisible() const override { return m_isVisible; }

private:
    Phone& m_phone;
    bool m_isVisible = false;
};

PHONE_SERVICE(ShareSheet, SimulatedShareSheet)

}  // namespace
