/*
 * Draws the money section of the debug panel: each currency shows its balance with a reset, then
 * rows of growing steps that take away or add that much through Currency's own methods.
 */
#include "engine/base/TextForms.h"
#include "game/progression/money/Currency.h"
#include "platform/debug/DebugPanel.h"
#include "platform/store/VorlaCurrency.h"

DEBUG_SECTION(Currency, "Currency", 90, &Currency::RenderDebug)

void Currency::RenderDebug() {
    constexpr float k_sign = 30, k_step = 60;
    auto& gui = GetWorld().Service<DebugGui>();
    for (const auto& currency : m_Currencies) {
        const std::string& name = currency->m_sName;
        gui.BeginRow();
        gui.Label(FormatText("{0}: {1}", {name, GetBalance(name)}));
        if (gui.Button("Reset")) ResetBalance(name);
        gui.EndRow();
        // Six rows, from 10 and 100 up to 1,000,000. Both buttons pass false for logAnalytics, so
        // these changes aren't logged as play.
        for (int32_t step = 10; step <= 1'000'000; step *= 10) {
            gui.BeginRow();
            if (gui.Button("-", {.width = k_sign}))
                RemoveFromBalance({name, step}, PurchaseType::Debug, "Remove Currency", false);
            gui.Label(std::to_string(step), k_step);
            if (gui.Button("+", {.width = k_sign})) {
                VorlaCurrency::Get()->SetCurrencyGiveContext("Debug UI", 1);
                AddToBalance({name, step}, false);
            }
            gui.EndRow();
        }
    }
}
