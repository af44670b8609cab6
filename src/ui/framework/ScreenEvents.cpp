/*
 * Passes what controls ask on to the listeners that sit beside the collectors. Each OnWake looks
 * its listeners up once and keeps plain pointers, so a call that comes earlier, or finds no
 * listener, has no effect and gets a default answer where one is due. Screen events, held buttons
 * and list items each go to an interface of their own.
 */
#include "ui/framework/ScreenEvents.h"

#include "foundation/UIExtensionMethods.h"

COMPONENT(ScreenEventCollector)
COMPONENT(ItemEventCollector)

void ScreenEventCollector::OnWake() {
    // The two are looked up apart, so a screen may handle held buttons or not without any effect
    // on its other events.
    m_screenListener = UIExtensionMethods::GetAnotherComponent<IScreenEventListener>(*this);
    m_rapidListener = UIExtensionMethods::GetAnotherComponent<IRapidActionListener>(*this);
}

void ScreenEventCollector::Open() {
    if (m_screenListener) m_screenListener->Open();
}
void ScreenEventCollector::Close() {
    if (m_screenListener) m_screenListener->Close();
}
void ScreenEventCollector::OnBackButton() {
    if (m_screenListener) m_screenListener->OnBackButton();
}
void ScreenEventCollector::Confirm(Object*) {
    // The source is dropped here, as in Cancel, Prev and Next: the listener gets null and can't
    // tell which control asked.
    if (m_screenListener) m_screenListener->Confirm(nullptr);
}
void ScreenEventCollector::Cancel(Object*) {
    if (m_screenListener) m_screenListener->Cancel(nullptr);
}
void ScreenEventCollector::Prev(Object*) {
    if (m_screenListener) m_screenListener->Prev(nullptr);
}
void ScreenEventCollector::Next(Object*) {
    if (m_screenListener) m_screenListener->Next(nullptr);
}
void ScreenEventCollector::GoToScreen(ScreenNames target, Object* source) {
    // Here and in the calls below the source does go along, so the listener can find the control
    // that asked.
    if (m_screenListener) m_screenListener->GoToScreen(target, source);
}
void ScreenEventCollector::OpenPopup(PopupNames target, Object* source) {
    if (m_screenListener) m_screenListener->OpenPopup(target, source);
}
void ScreenEventCollector::Select(int index, Object* source) {
    // The index goes through unchecked, so its range is the listener's to judge.
    if (m_screenListener) m_screenListener->Select(index, source);
}
void ScreenEventCollector::Deselect(int index, Object* source) {
    if (m_screenListener) m_screenListener->Deselect(index, source);
}

bool ScreenEventCollector::RapidActionStart(RapidActionType action, const std::string& custom, Object* source) {
    // Without a listener a start counts as accepted; with one, its answer decides.
    return !m_rapidListener || m_rapidListener->RapidActionStart(action, custom, source);
}
void ScreenEventCollector::RapidActionEnd(RapidActionType action, const std::string& custom, Object* source) {
    // Goes out even if the start was refused, since nothing here remembers that answer.
    if (m_rapidListener) m_rapidListener->RapidActionEnd(action, custom, source);
}
void ScreenEventCollector::RapidAction(RapidActionType action, const std::string& custom, Object* source) {
    if (m_rapidListener) m_rapidListener->RapidAction(action, custom, source);
}
void ScreenEventCollector::RapidActionPressure(RapidActionType action, float pressure, const std::string& custom,
                                               Object* source) {
    if (m_rapidListener) m_rapidListener->RapidActionPressure(action, pressure, custom, source);
}

// An item listener added after this has run isn't noticed, because the lookup isn't repeated.
void ItemEventCollector::OnWake() { m_item = UIExtensionMethods::GetAnotherComponent<IItemEventListener>(*this); }
void ItemEventCollector::ToggleExpanded() {
    if (m_item) m_item->ToggleExpanded();
}
void ItemEventCollector::ToggleSelected() {
    if (m_item) m_item->ToggleSelected();
}
// 0 is also the answer without an item, so it doesn't prove that one was found.
int ItemEventCollector::Index() const { return m_item ? m_item->Index() : 0; }
bool ItemEventCollector::IsSelected() const { return m_item && m_item->IsSelected(); }
