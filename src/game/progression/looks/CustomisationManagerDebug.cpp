/*
 * Draws a debug panel section in which each truck's sets get three ownership toggles, with buttons
 * to clear the FTUE flag, load the server's state and ask the server to remove everything. A
 * flipped toggle is only noted while its row is drawn and is acted on once the row has ended. The
 * phone's own record then changes at once, while a logged-in backend is told separately and its
 * answer is ignored.
 */
#include "engine/base/TextForms.h"
#include "game/progression/looks/CustomisationData.h"
#include "game/progression/looks/CustomisationManager.h"
#include "game/shell/Save.h"
#include "platform/backend/VorlaBackend.h"
#include "platform/debug/DebugPanel.h"

static void RenderLooksDebug(CustomisationManager& manager);
DEBUG_SECTION(CustomisationManager, "Customisation", 90, RenderLooksDebug)

static void RenderLooksDebug(CustomisationManager& manager) {
    using Category = CustomisationItem::Category;
    constexpr float k_trucks = 130, k_sets = 100;
    constexpr std::pair<const char*, Category> k_items[] = {
        {"Mascot", Category::Mascots}, {"Hub", Category::Hubs}, {"Paint Job", Category::PaintJobs}};

    auto& gui = manager.GetWorld().Service<DebugGui>();
    const auto nothing = [](bool) {};
    // The button is drawn even without a save, because the save is looked up first and tested
    // last; a click then does nothing.
    if (Save* save = SaveManager::Current(); gui.Button("Make FTUE popup available") && save)
        save->m_hasSeenCustomisationFtue = false;
    if (gui.Button("Sync items")) manager.LoadCustomizations(nothing);

    for (const CustomisationList& list : manager.Data().CustomisationLists()) {
        std::optional<CustomisationItem> changed;
        gui.BeginRow();
        gui.Label(list.m_truck, k_trucks);
        for (const CustomisationSet& set : list.Items()) {
            gui.BeginGroup();
            gui.Label(FormatText("{0} ({1})", {set.m_name, set.m_assetID}), k_sets);
            for (const auto& [name, category] : k_items) {
                const CustomisationItem item = set.GetItem(category);
                const bool isOwned = manager.IsItemUnlocked(item);
                // Toggle returns the state after this pass, so a difference from what was passed
                // in means a click.
                if (gui.Toggle(name, isOwned) != isOwned) changed = item;
            }
            gui.End();
        }
        gui.EndRow();
        if (!changed) continue;
        const bool hasServer = VorlaBackend::IsLoggedIn();
        if (manager.IsItemUnlocked(*changed)) {  // here at once, whatever a server says
            if (hasServer) manager.SendRemoveItemRequest(*changed, nothing);
            CustomisationManager::SaveOwnedItemToPrefs(changed->m_itemGUID, false);
        } else {
            if (hasServer) manager.SendBuyItemRequest(*changed, list.m_truck, nothing);
            manager.UnlockItem(*changed);
        }
    }
    // Nothing is cleared here. Ownership changes only when the server's answer arrives, so without
    // a login the button has no effect.
    if (gui.Button("Remove All")) manager.SendRemoveAllItemsRequest(nothing);
}
