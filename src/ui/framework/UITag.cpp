/*
 * Answers a search for a named element. While subscribed, it compares the name asked for with its
 * own tag and hands its rectangle to the searcher; hiding the canvas ends the subscription and
 * showing it again renews it.
 */
#include "ui/framework/UITag.h"

#include <algorithm>

#include "engine/base/Text.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/RectTransform.h"
#include "ui/framework/ScreenEvents.h"

COMPONENT(UITag)

namespace {

std::string Plain(std::string text) {
    std::erase(text, ' ');
    return LowerCase(text);
}

}  // namespace

void UITag::Setup() {
    const UITagNames tag = m_tagName;
    // Both OnStart and OnCanvasChanged come here, so a live subscription is kept rather than
    // doubled.
    if (m_subscription.IsLive() || tag == UITagNames::None || (tag == UITagNames::Custom && m_customTag.empty()))
        return;
    m_subscription = RouterSubscription(
        EventRouter::Global(), [this](const EnumValue&, const Value& parameter) { OnFindUITag(parameter); },
        std::vector<EnumValue>{VorlaUIEventCode::FindUITag});
}

void UITag::OnCanvasChanged() {
    const Canvas* canvas = FindCanvas();
    const bool isShown = canvas && canvas->IsShown();
    // Changes before the start are ignored, as OnStart subscribes by itself.
    if (!HasStarted() || isShown == m_wasShown) return;
    m_wasShown = isShown;
    if (isShown)
        Setup();
    else
        m_subscription.Dispose();
}

void UITag::OnFindUITag(const Value& parameter) {
    auto* searcher = parameter[1].AsObject<ITagSearcher>();
    const std::string wanted = parameter[0].AsText();
    if (!searcher || wanted.empty() || !IsValid()) return;
    const UITagNames tag = m_tagName;
    // Spaces and case don't count: "Button 1" finds Button1. The searcher gets the name back as it
    // wrote it.
    if (Plain(tag == UITagNames::Custom ? m_customTag : EnumName(tag)) == Plain(wanted))
        searcher->OnFoundTarget(&GetRectTransform(), wanted);
}
