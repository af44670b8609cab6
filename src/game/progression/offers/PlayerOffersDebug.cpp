/*
 * Draws a debug panel that lists each known offer with its data and receipt, and lets a tester
 * refresh, trigger or claim it. Triggers and claims go through m_playerOfferRequests, the rest
 * through PlayerOffers itself. It is drawn anew each time, so what a button changes shows up on a
 * later pass.
 */
#include "engine/base/TextForms.h"
#include "foundation/EventCodes.h"
#include "game/progression/offers/OfferRequests.h"
#include "game/progression/offers/PlayerOffers.h"
#include "game/shell/Save.h"
#include "platform/debug/DebugPanel.h"
#include "ui/framework/VorlaScreenManager.h"

DEBUG_SECTION(PlayerOffers, "PlayerOffers", 90, &PlayerOffers::RenderDebug)

void PlayerOffers::RenderDebug() {
    auto& gui = GetWorld().Service<DebugGui>();
    const bool isAsking = m_networkOffersRequested || m_networkReceiptsRequested;
    // While either request is still out the button isn't drawn, so a second refresh can't be asked
    // for from here.
    if (!isAsking && gui.Button("Refresh offers and receipts")) RefreshOffersAndReceipts();

    // The copy keeps the loop's iterators valid if m_offers changes meanwhile; it shares the
    // OfferData objects, so the values shown are the live ones.
    const auto offers = m_offers;  // buttons may bring new ones
    for (const auto& [guid, offer] : offers) {
        if (!DebugPanel::BeginEntry(gui, offer->m_name, m_expandDebug[guid])) continue;
        const auto line = [&gui](const char* name, const Value& value) {
            gui.Label(FormatText("{0}: {1}", {name, value}));
        };
        line("Guid", guid.ToString());
        line("Type", EnumName(offer->m_type));
        line("Version", offer->m_version);
        line("Priority", offer->m_priority);
        line("CashCost", offer->m_softCurrency1Cost);
        line("GoldCost", offer->m_hardCurrency1Cost);
        line("Duration", offer->m_duration);
        line("MaxClaims", offer->m_maxClaims);
        line("Description", offer->m_description);
        line("ProductId", offer->m_productId);
        line("StartDateTime", FormatDate(offer->m_startDateTime));
        line("ExpiryDateTime", FormatDate(offer->m_expiryDateTime));
        const Receipt receipt = GetOfferReceipt(guid);
        if (!receipt) {
            if (gui.Button("Trigger Now")) m_playerOfferRequests->TriggerOffer(offer);
        } else if (receipt->m_isTriggered) {
            line("NumTimesClaimed", receipt->m_numTimesClaimed);
            line("TriggeredDateTime", FormatDate(receipt->m_triggeredDateTime));
        } else {
            gui.Label("Recipt received, but offer not triggered yet?\?!!");
        }
        if (gui.Button("Claim Now")) m_playerOfferRequests->ClaimOffer(offer, "", false);
        gui.End();
    }

    if (Save* save = SaveManager::Current()) {
        gui.BeginRow();
        const int cohort = gui.Toolbar({"StarterPack1", "StarterPack2", "StarterPack3"}, save->m_starterPackCohort);
        gui.EndRow();
        // The starter offer depends on the cohort, so it is looked up again, but only when another
        // button was chosen.
        if (cohort != save->m_starterPackCohort) {
            save->m_starterPackCohort = cohort;
            FindStarterOffer();
        }
    }
    if (gui.Button("Show starter pack popup")) VorlaScreenManager::OpenPopup(PopupNames::SpecialOffer_Popup);
}
