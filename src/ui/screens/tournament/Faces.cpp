/*
 * Puts a player's face into a raw image: the default avatar goes in at once, and the fetched
 * picture replaces it later if the place is still meant for the same person.
 */
#include "ui/screens/tournament/Faces.h"

#include "engine/ui/UIImage.h"
#include "game/shell/Game.h"
#include "platform/backend/LoginManager.h"
#include "platform/social/VorlaSocial.h"

namespace {

// Remembers whom a picture is to show, for faces come late.
class ShownFace : public Component {
public:
    std::string m_socialId;
};
COMPONENT(ShownFace)

}  // namespace

std::string OwnSocialId() {
    if (!VorlaSocial::Exists() || !VorlaSocial::IsLoggedIn(ESocialProvider::k_eFacebook)) return {};
    const VorlaUser* user = VorlaSocial::PlayerUser(ESocialProvider::k_eFacebook);
    return user ? user->SocialID : std::string();
}

void ShowFace(const Ref<UIRawImage>& picture, const std::string& socialId) {
    if (!picture) return;
    picture->SetTexture(Game::DefaultAvatar());
    Object& place = picture->GetObject();
    // One marker for each place: a picture shown again finds the old one, and the new id
    // overwrites it.
    const Ref<ShownFace> shown(place.Find<ShownFace>() ? place.Find<ShownFace>() : &place.Add<ShownFace>());
    shown->m_socialId = socialId;
    if (socialId.empty() || !Game::LoginManager()) return;
    Game::LoginManager()->FetchFacebookProfilePicture(socialId, [=](std::shared_ptr<Texture> face) {
        // A late answer for the person shown before finds another id here and is dropped.
        if (shown && picture && face && shown->m_socialId == socialId) picture->SetTexture(face);
    });
}
