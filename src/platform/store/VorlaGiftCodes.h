// Nothing in the game uses this yet: for presents to players who type in a code.
#pragma once

#include <map>
#include <string>

#include "foundation/Multicast.h"
#include "foundation/VorlaSingleton.h"

// Codes that players type in for a present. They come with the remote values
// GiftCode0_Code, _Gift and _Active to GiftCode9_…; each counts once, also after
// a new install that finds the player's cloud profile. What a gift's text
// stands for is for whoever hears GiftCodeRedeemed.
class VorlaGiftCodes : public VorlaSingleton<VorlaGiftCodes> {
public:
    struct GiftCode {
        std::string m_sCode = "QMRT", m_sGift = "none";
        bool m_bActive = false, m_bUsed = false;
        FIELDS(m_sCode, m_sGift, m_bActive, m_bUsed)
    };
    static constexpr int m_nMaxGiftCodes = 10;

    Multicast<const std::string& /*code*/, const std::string& /*gift*/> GiftCodeRedeemed;

    void SetupGiftCodes();
    bool AddGiftCode(const std::string& code, const std::string& gift, bool active);
    const GiftCode* GetGiftCode(std::string_view code) const;
    bool IsGiftCodeRedeemable(std::string_view code) const;
    bool RedeemGiftCode(const std::string& code);
    static std::string CalculateMD5Hash(std::string_view text);  // 32 lower-case hex digits

    void OnWake() override;
    void OnDestroy() override { m_giftCodes.clear(); }

private:
    std::map<std::string, GiftCode, std::less<>> m_giftCodes;
};
