/*
 * Keeps a table of gift codes, filled from remote values, and lets each be redeemed while it is
 * active and unused. The table is set up on waking and again whenever new test data arrives, so
 * AddGiftCode has to cope with codes it already knows. That a code was used is kept in the
 * preferences as well, from where it returns at the next setup.
 */
#include "platform/store/VorlaGiftCodes.h"

#include "engine/base/Codes.h"
#include "platform/analytics/VorlaAnalytics.h"
#include "platform/core/VorlaCore.h"
#include "platform/prefs/VorlaPlayerPrefs.h"
#include "platform/save/VorlaSaveManager.h"

COMPONENT(VorlaGiftCodes)

namespace {
// Stored under this key as 1; changing the prefix would make every redeemed code count as unused
// again.
std::string UsedKey(const std::string& code) { return "GiftCodeUsed_" + code; }
}  // namespace

void VorlaGiftCodes::OnWake() {
    if (auto* analytics = VorlaAnalytics::Get()) analytics->ABTestDataReceived.Add(this, [this] { SetupGiftCodes(); });
    SetupGiftCodes();
}

void VorlaGiftCodes::SetupGiftCodes() {
    for (int i = 0; i < m_nMaxGiftCodes; ++i) {
        const std::string key = "GiftCode" + std::to_string(i);
        // A slot with no remote value yields empty texts, which AddGiftCode turns away, so gaps
        // among the numbers do no harm.
        AddGiftCode(VorlaAnalytics::GetABTestAttributeString(key + "_Code", ""),
                    VorlaAnalytics::GetABTestAttributeString(key + "_Gift", ""),
                    VorlaAnalytics::GetABTestAttributeBool(key + "_Active", true));
    }
}

bool VorlaGiftCodes::AddGiftCode(const std::string& code, const std::string& gift, bool active) {
    if (code.empty() || gift.empty()) return false;
    // Finds or creates the entry, so a known code takes the new gift and active state.
    GiftCode& entry = m_giftCodes[code];
    entry.m_sCode = code;
    entry.m_sGift = gift;
    entry.m_bActive = active;
    // The mark is set here but not cleared, so a code redeemed in this session stays used through
    // a later setup.
    if (VorlaPlayerPrefs::GetInt(UsedKey(code)) == 1) entry.m_bUsed = true;
    VorlaCore::DebugLog("VorlaGiftCodes: gift code added: " + code + " => " + gift + " " +
                        (active ? "[active]" : "[inactive]") + " " + (entry.m_bUsed ? "[used]" : "[unused]"));
    return true;
}

const VorlaGiftCodes::GiftCode* VorlaGiftCodes::GetGiftCode(std::string_view code) const {
    const auto found = m_giftCodes.find(code);
    return found == m_giftCodes.end() ? nullptr : &found->second;
}

bool VorlaGiftCodes::IsGiftCodeRedeemable(std::string_view code) const {
    const GiftCode* entry = GetGiftCode(code);
    return entry && entry->m_bActive && !entry->m_bUsed;
}

bool VorlaGiftCodes::RedeemGiftCode(const std::string& code) {
    if (!IsGiftCodeRedeemable(code)) return false;
    // A copy, since a listener could run the setup again and change the entry during the event.
    const std::string gift = m_giftCodes[code].m_sGift;
    const SavedAsOne together;  // the present, and that it was taken
    GiftCodeRedeemed(code, gift);
    m_giftCodes[code].m_bUsed = true;
    VorlaPlayerPrefs::SetInt(UsedKey(code), 1);
    VorlaCore::DebugLog("VorlaGiftCodes: gift code redeemed: " + code + " => " + gift);
    return true;
}

std::string VorlaGiftCodes::CalculateMD5Hash(std::string_view text) { return ToHex(Md5(text)); }
