/*
 * Turns the UI commands on the global EventRouter into screens, popups and overlays that are
 * loaded, opened, closed and stacked. One table, m_byIndex, holds an entry for each name; an entry
 * with an instance is used at once, any other goes through two queues that OnFrame works off until
 * TemplateLoaded clones the template and opens or hides it. m_currentScreen is the full screen
 * that last reported ScreenOpened, and sources, collisions and the way back are judged by it.
 * OnFrame also follows the main key, starts what waits for a quiet menu and turns back presses
 * into events. Initialize must have filled the table before a command can find anything.
 */
#include "ui/framework/VorlaScreenManager.h"

#include <algorithm>
#include <deque>
#include <utility>

#include "engine/input/Input.h"
#include "engine/scene/Resources.h"
#include "engine/scene/Template.h"
#include "engine/ui/EventSystem.h"
#include "engine/ui/UIControls.h"
#include "engine/ui/UISystem.h"
#include "foundation/PerRun.h"
#include "platform/prefs/EnginePrefs.h"
#include "ui/framework/GameHost.h"
#include "ui/framework/GestureController.h"
#include "ui/framework/ScreenTransitionListener.h"

COMPONENT(VorlaScreenManager)

namespace {

constexpr PerRun<ScreenResource::ABGroup, VorlaScreenManager> g_abGroup{};
// Works as a line: WhenInMenu adds at the end and OnFrame takes from the front. It doesn't belong
// to an instance, so the static calls can reach it.
constexpr PerRun<std::deque<std::function<void()>>, VorlaScreenManager> g_forNextMenu{};

template <NamedEnum E>
std::optional<E> NameIn(const Value& value) {
    // The type is compared as well as the number, or a popup would pass for the screen with the
    // same number.
    const EnumValue* name = value.Enumeration();
    if (!name || name->type != &EnumTypeOf(E{})) return std::nullopt;
    return static_cast<E>(name->number);
}

// A command's parameter: a bare name, or a list of name, payload and more.
template <NamedEnum E>
struct Target {
    // Whatever holds no name of the type E ends up as None, and a bare name has an empty payload.
    explicit Target(const Value& parameter)
        : name(NameIn<E>(parameter.IsList() ? parameter[0] : parameter).value_or(E::None)),
          payload(parameter.IsList() ? parameter[1] : Value()) {}
    E name;
    Value payload;
};

// The counts include None, which every one of the three enums has as number 0; hence the
// subtractions wherever indices are worked out.
int CountOf(const EnumType& type) { return static_cast<int>(type.Members().size()); }
int ScreenCount() { return CountOf(EnumTypeOf(ScreenNames{})); }
int PopupCount() { return CountOf(EnumTypeOf(PopupNames{})); }
int OverlayCount() { return CountOf(EnumTypeOf(OverlayNames{})); }

int IndexOf(EnumValue name) {
    if (name.type == &EnumTypeOf(ScreenNames{}))
        return VorlaScreenManager::EnumToResourceIndex(static_cast<ScreenNames>(name.number));
    if (name.type == &EnumTypeOf(PopupNames{}))
        return VorlaScreenManager::EnumToResourceIndex(static_cast<PopupNames>(name.number));
    if (name.type == &EnumTypeOf(OverlayNames{}))
        return VorlaScreenManager::EnumToResourceIndex(static_cast<OverlayNames>(name.number));
    // A name from any other enum has no place in the table, and LookUp answers -1 with null.
    return -1;
}

std::string NameOf(int index) {
    const EnumValue name = VorlaScreenManager::ResourceIndexToEnum(index);
    return name.type->TextOf(name.number);
}

// The front-most screen or popup under the middle of the screen that `fits`.
template <class F>
VorlaScreenBase* ScreenUnderCentre(World& world, const F& fits) {
    if (!EventSystem::Current()) return nullptr;
    // Hits that belong to no screen, or to one that does not fit, are passed over, so the search
    // goes on to what lies behind them.
    for (const UIHit& hit : EventSystem::RaycastAll(world.Service<UISystem>().ScreenSize() / 2.0f)) {
        auto* screen = hit.object ? hit.object->FindInParents<VorlaScreenBase>() : nullptr;
        if (screen && fits(*screen)) return screen;
    }
    return nullptr;
}

}  // namespace

// --- The table

std::string ScreenResource::TemplatePath() const {
    // The wide template goes before an A/B test, and the test before the ordinary path. These two
    // are returned as they stand; only the ordinary path is checked for a file.
    if (VorlaScreenManager::IsIPhoneX() && !m_wideScreenTemplatePath.empty()) return m_wideScreenTemplatePath;
    const ABGroup group = VorlaScreenManager::ABTestingGroup();
    if (m_enableABTesting && group != ABGroup::None) {
        for (const ScreenResourceAB& test : m_abTests) {
            if (test.m_abGroup == group && !test.m_templatePath.empty()) return test.m_templatePath;
        }
    }
    const std::string& path = m_templatePath.empty() ? m_id : m_templatePath;
    return m_isBuilt || !FindAssetFile(path, ".xml").empty() ? path : m_standIn;
}

// The table holds screens, then popups, then overlays, each without its None. With 3 screens, 2
// popups and 2 overlays the counts are 4, 3 and 3: the screens take 0 to 2, popup 1 gets 1 + 4 - 2
// = 3 and overlay 1 gets 1 + 4 + 3 - 3 = 5. None gives -1 in all three.
int VorlaScreenManager::EnumToResourceIndex(ScreenNames name) { return static_cast<int>(name) - 1; }
int VorlaScreenManager::EnumToResourceIndex(PopupNames name) {
    return name == PopupNames::None ? -1 : static_cast<int>(name) + ScreenCount() - 2;
}
int VorlaScreenManager::EnumToResourceIndex(OverlayNames name) {
    return name == OverlayNames::None ? -1 : static_cast<int>(name) + ScreenCount() + PopupCount() - 3;
}

// The reverse of EnumToResourceIndex and bound to the same layout. With 3 screens and 2 popups,
// index 4 is popup 4 - 3 + 1 = 2. An index outside the table gives the None of the screens.
EnumValue VorlaScreenManager::ResourceIndexToEnum(int index) {
    const int screens = ScreenCount() - 1, popups = PopupCount() - 1, overlays = OverlayCount() - 1;
    if (index < 0 || index >= screens + popups + overlays) return ScreenNames::None;
    if (index < screens) return static_cast<ScreenNames>(index + 1);
    if (index < screens + popups) return static_cast<PopupNames>(index - screens + 1);
    return static_cast<OverlayNames>(index - screens - popups + 1);
}

// Null both for an index outside the table and for a name that has no entry in the lists. It stays
// silent, unlike FindScreenResource, so it suits mere questions.
const ScreenResource* VorlaScreenManager::LookUp(int index) const {
    return index >= 0 && index < static_cast<int>(m_byIndex.size()) ? m_byIndex[static_cast<size_t>(index)] : nullptr;
}

ScreenResource* VorlaScreenManager::FindScreenResource(int index) {
    if (const ScreenResource* found = LookUp(index)) return const_cast<ScreenResource*>(found);
    LogError("VorlaScreenManager: <b>" + NameOf(index) +
                 "</b> not found! Try to validate and rebuild enums\nThe expected resource index is <b>" +
                 std::to_string(index) + "</b>",
             this);
    // The enum that the index falls into decides which tag the hint in the log names.
    const EnumType& names = *ResourceIndexToEnum(index).type;
    const std::string tag = &names == &EnumTypeOf(ScreenNames{})  ? "screens"
                            : &names == &EnumTypeOf(PopupNames{}) ? "popups"
                                                                  : "overlays";
    LogError("assets/screens/screens.xml needs the line <" + tag + " id=\"" + NameOf(index) + "\"/>", this);
    return nullptr;
}

// Null also means that the element is known but not loaded yet; callers then turn to Request.
VorlaScreenBase* VorlaScreenManager::FindScreen(EnumValue name) const {
    const ScreenResource* resource = LookUp(IndexOf(name));
    return resource ? resource->m_instance.Get() : nullptr;
}

bool VorlaScreenManager::IsPopupOpen(PopupNames popup) const {
    const ScreenResource* resource = LookUp(EnumToResourceIndex(popup));
    if (!resource) return false;
    // Before there is an instance, a requested load counts as open, so nothing slips into the
    // frames between the command and the arrival. A popup that is merely being prepared counts as
    // well until it has arrived.
    return resource->m_instance ? resource->m_instance->IsOpen() : resource->m_loadRequested;
}
bool VorlaScreenManager::IsOverlayOpen(OverlayNames overlay) const {
    const ScreenResource* resource = LookUp(EnumToResourceIndex(overlay));
    if (!resource) return false;
    return resource->m_instance ? resource->m_instance->IsOpen() : resource->m_loadRequested;
}
bool VorlaScreenManager::IsAnyPopupOpen() const {
    // Starts at 1 to leave out None.
    for (int popup = 1; popup < PopupCount(); ++popup) {
        if (IsPopupOpen(static_cast<PopupNames>(popup))) return true;
    }
    return false;
}

bool VorlaScreenManager::IsIPhoneX() {
    const Vec2 size = World::Current().Service<UISystem>().ScreenSize();
    // The longer side is divided by the shorter, so turning the device changes nothing: 2400 by
    // 1080 and 1080 by 2400 both give about 2.22.
    return std::max(size.x, size.y) / std::min(size.x, size.y) >= k_iPhoneXScreenAspectRatio;
}
ScreenResource::ABGroup VorlaScreenManager::ABTestingGroup() { return *g_abGroup; }
void VorlaScreenManager::SetABTestingGroup(ScreenResource::ABGroup group) { g_abGroup = group; }

// --- Life

void VorlaScreenManager::OnWake() {
    Initialize();
    ProcessLoadingQueues();
    if (m_iPhoneXSafeArea) m_iPhoneXSafeArea->SetActive(m_testIPhoneXSafeArea);
    EventSubscriber::OnWake();
}

void VorlaScreenManager::OnStart() {
    SetABTestingGroup(static_cast<ScreenResource::ABGroup>(EnginePrefs::Get().GetInt("UIABTestGroup")));
    DisplaySettings();
    StartRoutine(PreloadAsync());
}

void VorlaScreenManager::DisplaySettings() {
    GetWorld().SetLargestFrame(0.0667);
    TheGameHost().SetFrameRate(1, 30);
}

void VorlaScreenManager::OnFrame() {
    if (!m_awaitingLoadQueue.empty() || !m_loadingQueue.empty()) ProcessLoadingQueues();
    FollowMainKey();
    // At most one a frame. If it opens a popup, IsAnyPopupOpen holds the next one back until that
    // popup is closed.
    if (!g_forNextMenu->empty() && IsInQuietMenu()) {
        // Taken off the line before it is called, because it may itself add to the line through
        // WhenInMenu.
        const auto open = std::move(g_forNextMenu->front());
        g_forNextMenu->pop_front();
        open();
    }
    const Input& input = GetWorld().Service<Input>();
    const EventSystem* events = EventSystem::Current();
    const auto isButtonTaken = [&] {  // by what it has chosen
        return events && events->IsLedByKeys() && events->Selected() && EventSystem::IsInReach(*events->Selected());
    };
    const Object* selected = events ? events->Selected() : nullptr;
    const auto* field = selected ? selected->Find<UIInputField>() : nullptr;
    if (field && field->IsFocused()) return;  // back only ends the writing
    // A on the gamepad means back only while it has no selected object within reach to press;
    // otherwise it belongs to that object.
    const bool isBack = input.WasBackPressed() || input.WasPressed(PadButton::B) ||
                        (input.WasPressed(PadButton::A) && !isButtonTaken());
    if (isBack && GestureController::CanPressButton(0, false))
        EventRouter::Global().RouteEvent(VorlaUIEventCode::RaycastAndBack);
}

// Keys come, go and are covered at any moment, so the one that Return presses is looked for all the time.
// Who plays with keys or a gamepad sees it chosen, until he chooses for himself.
void VorlaScreenManager::FollowMainKey() {
    constexpr double k_pause = 0.1;  // s; a search costs some casts of rays
    EventSystem* events = EventSystem::Current();
    const double now = GetWorld().Time().real;
    if (!events || events->TakesAll() || now < m_nextMainKey) return;
    m_nextMainKey = now + k_pause;

    const Object* chosen = events->Selected();
    // Compared with the main key of the last search, so this has to come before SetMainKey. After
    // it, the old main key would look like the player's own choice and the selection would not
    // move on to the new one.
    const bool hasChosen = chosen && chosen != events->MainKey() && EventSystem::IsInReach(*chosen);
    const bool isForPedals = std::ranges::any_of(m_byIndex, [](const ScreenResource* resource) {
        return resource && resource->m_instance && resource->m_instance->HasKeysForPedals();
    });
    UIButton* main = isForPedals ? nullptr : UIButton::FindMain();
    // Chosen by us while the pedals were still on their way, it would take the arrow keys from them.
    if (isForPedals && chosen && !hasChosen) events->Select(nullptr);
    events->SetMainKey(main ? &main->GetObject() : nullptr);
    // Selects only for a player who uses keys, and not over a choice of his own that is still
    // within reach.
    if (main && events->IsLedByKeys() && !hasChosen) main->Select();
}

void VorlaScreenManager::Subscribe() {
    // Wraps a member function that wants only the parameter, as the router also hands over the
    // event itself.
    const auto on = [this](VorlaUIEventCode command, void (VorlaScreenManager::*handle)(const Value&)) {
        SubscribeTo(command, [this, handle](const EnumValue&, const Value& parameter) { (this->*handle)(parameter); });
    };
    on(VorlaUIEventCode::GoToScreen, &VorlaScreenManager::OnGoToScreen);
    on(VorlaUIEventCode::OpenPopup, &VorlaScreenManager::OnOpenPopup);
    on(VorlaUIEventCode::ClosePopup, &VorlaScreenManager::OnClosePopup);
    SubscribeTo(VorlaUIEventCode::Back, [this] { OnBack(); });
    SubscribeTo(VorlaUIEventCode::RaycastAndBack, [this] { OnRaycastAndBack(); });
    on(VorlaUIEventCode::ScreenOpened, &VorlaScreenManager::OnScreenOpened);
    on(VorlaUIEventCode::OpenOverlay, &VorlaScreenManager::OnOpenOverlay);
    on(VorlaUIEventCode::CloseOverlay, &VorlaScreenManager::OnCloseOverlay);
    on(VorlaUIEventCode::CloseUnusedOverlays, &VorlaScreenManager::OnCloseUnusedOverlays);
    on(VorlaUIEventCode::Prewarm, &VorlaScreenManager::OnPrewarm);
    on(VorlaUIEventCode::RefreshContent, &VorlaScreenManager::OnRefreshContent);
    EventSubscriber::Subscribe();
}

// --- Full screens

void VorlaScreenManager::OnGoToScreen(const Value& parameter) {
    EventPayloadGoToScreen way;
    // The full record can say that the way leads back. A bare name, or a list of name and payload,
    // counts as forward.
    if (const auto given = PayloadAs<EventPayloadGoToScreen>(parameter)) {
        way = *given;
    } else {
        const Target<ScreenNames> target(parameter);
        way = {target.name, target.payload, true};
    }
    GoToScreen(way.m_target, way.m_isForward, way.m_payload);
}

void VorlaScreenManager::GoToScreen(ScreenNames target, bool isForward, const Value& payload) {
    if (VorlaScreenBase* current = m_currentScreen.Get()) {
        // Going to the current screen does nothing, and the new payload is dropped as well.
        if (current->ScreenName() == target) return;
        current->Close();
    }
    const int index = EnumToResourceIndex(target);
    if (VorlaScreenBase* screen = FindScreen(target)) {
        // Done only on the way forward. If A leads to B, B remembers A; on the way back to A, A
        // keeps the source it had before, or the two would lead to each other for ever.
        if (isForward) RememberSource(*screen);
        screen->RefreshContent(payload);
        // Must come before Open, which makes the new screen the current one and leaves nothing to
        // compare it with.
        CheckForScreenCollision(*screen);
        screen->Open();
    } else if (!Request(index, {.m_openOnLoad = true, .m_payload = payload, .m_isForward = isForward})) {
        StayOnScreen();
    }
}

// Where there is nothing to go to, the player would look at an empty screen.
void VorlaScreenManager::StayOnScreen() {
    if (m_currentScreen && !m_currentScreen->IsOpen()) m_currentScreen->Open();
}

void VorlaScreenManager::RememberSource(VorlaScreenBase& screen) const {
    VorlaScreenBase* current = m_currentScreen.Get();
    if (!current) return;
    screen.m_source = current->ScreenName();
    // A screen without a name can't be reached by GoToScreen, so the object itself is kept and
    // OnBack opens it directly.
    screen.m_sourceObj = screen.m_source == ScreenNames::None ? current : nullptr;
}

// Two full screens share the picture while one fades into the other, so their
// canvases must not lie between each other's.
void VorlaScreenManager::CheckForScreenCollision(VorlaScreenBase& screen) {
    VorlaScreenBase* current = m_currentScreen.Get();
    if (!current || current == &screen) return;
    // From a to b are the orders of the current screen, from c to d those of the new one. With 0
    // to 5 and 3 to 8 the second test finds c = 3 inside the first range, and one of the two has
    // to move.
    const int a = current->GetLowestSortingOrder(), b = current->GetHighestSortingOrder();
    const int c = screen.GetLowestSortingOrder(), d = screen.GetHighestSortingOrder();
    if (c != a && !(a < c && c <= b) && !(a <= d && d <= b)) return;

    const bool hasCollided = current->m_hasCollided;
    if (m_collisionSwitch || hasCollided) {
        // Moves the new screen just above the current one: with b = 5 its lowest canvas gets 6.
        // The other branch lifts the current screen above the new one instead.
        screen.SetSortingOver(b + 1);
        // Flipped here and again at the end, so after an earlier collision of the current screen
        // the switch stays as it was. Otherwise it flips once, and the new and the old screen take
        // turns at being raised.
        if (hasCollided) m_collisionSwitch = !m_collisionSwitch;
    } else {
        current->SetSortingOver(d + 1);
    }
    current->m_hasCollided = screen.m_hasCollided = true;
    m_collisionSwitch = !m_collisionSwitch;
}

void VorlaScreenManager::OnScreenOpened(const Value& parameter) {
    auto* screen = parameter.AsObject<VorlaScreenBase>();
    if (!screen) return;
    // The one place where the current screen changes. Popups and overlays don't send ScreenOpened
    // and so never get here.
    m_currentScreen = screen;
    TheGameHost().ShowGame(!screen->DisableGameRendering());
}

void VorlaScreenManager::OnBack() {
    VorlaScreenBase* current = m_currentScreen.Get();
    if (!current) return;
    if (current->Source() != ScreenNames::None) {
        // Coming from GoBack the screen is already closed and this returns at once. It can still
        // lead to another screen, so the current one is read again afterwards.
        current->OnBackButton();
        current = m_currentScreen.Get();
        if (!current) return;
        // Source can be the fallback from the template here, which GoBack itself does not use. The
        // way is marked as not forward, so the target's own source is kept.
        EventRouter::Global().RouteEvent(VorlaUIEventCode::GoToScreen,
                                         Payload(EventPayloadGoToScreen{current->Source(), {}, false}));
    } else if (VorlaScreenBase* source = current->SourceObj()) {
        source->Open();
    }
}

// Back goes to the front-most screen or popup under the middle that does not ignore it, so a popup
// gets it before the screen behind it. If none is found, the current screen gets it.
void VorlaScreenManager::OnRaycastAndBack() {
    VorlaScreenBase* screen =
        ScreenUnderCentre(GetWorld(), [](const VorlaScreenBase& candidate) { return !candidate.IgnoreRaycastBack(); });
    if (!screen) screen = m_currentScreen.Get();
    if (screen) screen->OnBackButton();
}

// --- Popups and overlays

void VorlaScreenManager::OpenPopup(PopupNames popup) {
    EventRouter::Global().RouteEvent(VorlaUIEventCode::OpenPopup, popup);
}
void VorlaScreenManager::OpenPopupWith(PopupNames popup, const Value& payload) {
    EventRouter::Global().RouteEvent(VorlaUIEventCode::OpenPopup, ValueList{popup, payload});
}
void VorlaScreenManager::RefreshTopBar() {
    // A list of a name and a payload refreshes just that element, whereas anything that is no list
    // would reach everything that is open.
    EventRouter::Global().RouteEvent(VorlaUIEventCode::RefreshContent, ValueList{OverlayNames::TopBar, Value()});
}

// Nothing is opened inside this call: the function runs in a later OnFrame, once the menu is quiet
// and those before it have had their turn.
void VorlaScreenManager::WhenInMenu(std::function<void()> open) { g_forNextMenu->push_back(std::move(open)); }
bool VorlaScreenManager::IsAnyWaitingForMenu() { return !g_forNextMenu->empty(); }

bool VorlaScreenManager::IsPlayerElsewhere() const {
    const EventSystem* events = EventSystem::Current();
    return (events && events->TakesAll()) || IsOverlayOpen(OverlayNames::LoadingOverlay) ||
           TheGameHost().IsShowingAdvert();
}

// The main menu has the stage behind it; all others hide it.
bool VorlaScreenManager::IsInQuietMenu() const {
    const VorlaScreenBase* screen = m_currentScreen.Get();
    const bool isMenu = screen && (screen->DisableGameRendering() || screen->ScreenName() == ScreenNames::MainScreen);
    // A closing menu does not count, nor one with a load to be opened under way, so nothing opens
    // in the middle of a change of screens.
    return isMenu && screen->IsOpen() && !GestureController::WaitingForScreens() && !IsAnyPopupOpen() &&
           !IsPlayerElsewhere();
}

void VorlaScreenManager::OnOpenPopup(const Value& parameter) {
    const Target<PopupNames> target(parameter);
    if (VorlaScreenBase* popup = FindScreen(target.name)) {
        // The content comes first, so the hooks of the opening already find it. A popup that is
        // open gets the new content and is sorted to the front again.
        popup->RefreshContent(target.payload);
        RaycastPopupSortingOrder(*popup);
        popup->Open();
    } else {
        Request(EnumToResourceIndex(target.name), {.m_openOnLoad = true, .m_payload = target.payload});
    }
}

// The popup leaves itself out, since it may be open already and would otherwise climb above itself
// with each command. Overlays are left out too. Over a screen whose highest order is 12, with its
// own order at 10, it gets 13, or k_minPopupSorting if that is more.
void VorlaScreenManager::RaycastPopupSortingOrder(VorlaScreenBase& popup) {
    const VorlaScreenBase* below = ScreenUnderCentre(
        GetWorld(), [&](const VorlaScreenBase& candidate) { return !candidate.IsOverlay() && &candidate != &popup; });
    const int order = below ? below->GetHighestSortingOrder() + 1 : 0;
    popup.SetSortingOver(std::max({k_minPopupSorting, order, popup.m_defaultSorting}));
}

void VorlaScreenManager::OnClosePopup(const Value& parameter) {
    CloseElement(EnumToResourceIndex(Target<PopupNames>(parameter).name));
}
void VorlaScreenManager::OnCloseOverlay(const Value& parameter) {
    CloseElement(EnumToResourceIndex(Target<OverlayNames>(parameter).name));
}

// Closes what is there and takes back an opening that is still on its way, or the element would
// appear after it had been closed.
void VorlaScreenManager::CloseElement(int resourceIndex) {
    const ScreenResource* resource = LookUp(resourceIndex);
    if (resource && resource->m_instance) resource->m_instance->Close();
    CheckForPendingOpen(resourceIndex);
}

// The load itself goes on: the element is still created, but TemplateLoaded hides it, ready for
// the next opening.
void VorlaScreenManager::CheckForPendingOpen(int resourceIndex) {
    for (auto* queue : {&m_awaitingLoadQueue, &m_loadingQueue}) {
        for (ScreenResourceRequest& request : *queue) {
            if (request.m_resourceIndex == resourceIndex) request.m_openOnLoad = false;
        }
    }
}

void VorlaScreenManager::OnOpenOverlay(const Value& parameter) {
    const Target<OverlayNames> target(parameter);
    // RefreshOverlays sends None when a screen wants no overlay; without this line Request would
    // log an error for it.
    if (target.name == OverlayNames::None) return;
    const bool isImmediate = parameter.IsList() && parameter[2].AsBool();
    if (VorlaScreenBase* overlay = FindScreen(target.name)) {
        overlay->RefreshContent(target.payload);
        if (isImmediate)
            overlay->OpenImmediate(false);
        else
            overlay->Open();
    } else {
        Request(
            EnumToResourceIndex(target.name),
            {.m_openOnLoad = true, .m_payload = target.payload, .m_isForward = false, .m_isImmediate = isImmediate});
    }
}

void VorlaScreenManager::OnCloseUnusedOverlays(const Value& parameter) {
    for (int number = 1; number < OverlayCount(); ++number) {
        const auto name = static_cast<OverlayNames>(number);
        // A parameter that is no list leaves this null, and then every loaded overlay is closed.
        const ValueList* wanted = parameter.List();
        if (wanted && std::ranges::find(*wanted, Value(name)) != wanted->end()) continue;
        if (VorlaScreenBase* overlay = FindScreen(name)) overlay->Close();
    }
}

void VorlaScreenManager::OnRefreshContent(const Value& parameter) {
    if (parameter.IsList()) {
        // A list needs a name and a payload; any other is ignored. The named element is refreshed
        // even while it is closed.
        if (parameter.Size() < 2 || !parameter[0].Enumeration()) return;
        if (VorlaScreenBase* screen = FindScreen(*parameter[0].Enumeration())) screen->RefreshContent(parameter[1]);
        return;
    }
    if (m_currentScreen) m_currentScreen->RefreshContent(parameter);
    // The first popup stands at ScreenCount() - 1, right after the screens, so this runs over
    // popups and overlays. Of the screens only the current one is refreshed.
    for (size_t i = static_cast<size_t>(ScreenCount()) - 1; i < m_byIndex.size(); ++i) {
        VorlaScreenBase* element = m_byIndex[i] ? m_byIndex[i]->m_instance.Get() : nullptr;
        if (element && element->IsOpen()) element->RefreshContent(parameter);
    }
}

// --- Loading. A template arrives in a later frame than the one that asked for
// it, at most one a frame begins.

// At the start it is asked for its tasks while it is still inactive.
void VorlaScreenManager::Initialize() {
    // CreatePreloadTasks may come here before OnWake does; a second run would ask for the prepared
    // templates twice.
    if (!m_byIndex.empty()) return;
    // Minus 3 for the None of each enum: counts of 4, 3 and 3 make 7 places.
    m_byIndex.resize(static_cast<size_t>(ScreenCount() + PopupCount() + OverlayCount() - 3));
    // The order of the three calls is the order in which their prepared templates join the loading
    // queue: overlays first, popups last.
    Init(m_overlays);
    Init(m_screens);
    Init(m_popups);
}

void VorlaScreenManager::Init(std::vector<ScreenResource>& resources) {
    for (ScreenResource& resource : resources) {
        int index = -1;
        // An id that occurs in more than one enum belongs to the first that knows it, in the order
        // screens, popups, overlays.
        if (const auto screen = EnumFromName<ScreenNames>(resource.m_id))
            index = EnumToResourceIndex(*screen);
        else if (const auto popup = EnumFromName<PopupNames>(resource.m_id))
            index = EnumToResourceIndex(*popup);
        else if (const auto overlay = EnumFromName<OverlayNames>(resource.m_id))
            index = EnumToResourceIndex(*overlay);
        if (index < 0) {
            LogError("Unable to prewarm screen: " + resource.m_id + " because the enum is undefined!", this);
            continue;
        }
        // The table points into the three vectors, so they must not grow or be reordered after
        // this. The place is filled before Request, which looks the entry up again.
        m_byIndex[static_cast<size_t>(index)] = &resource;
        if (resource.m_prewarm) Request(index, {});
    }
}

void VorlaScreenManager::OnPrewarm(const Value& parameter) {
    const EnumValue* name = parameter.Enumeration();
    if (!name) {
        LogError("Prewarm requires an enum as a parameter!", this);
        return;
    }
    const bool isName = name->type == &EnumTypeOf(ScreenNames{}) || name->type == &EnumTypeOf(PopupNames{}) ||
                        name->type == &EnumTypeOf(OverlayNames{});
    if (!isName) {
        // An element that already exists needs no preparing and is left as it is, open or closed.
        LogError("Prewarm enum type " + name->type->Name() + " not recognised!", this);
    } else if (!FindScreen(*name)) {
        Request(IndexOf(*name), {});
    }
}

// False when there is nothing to load.
bool VorlaScreenManager::Request(int index, ScreenResourceRequest request) {
    const ScreenResource* resource = FindScreenResource(index);
    if (!resource) return false;
    // The path is settled when the request is made, so a later change of screen size or test group
    // does not alter a load that is waiting.
    request.m_path = resource->TemplatePath();
    request.m_resourceIndex = index;
    AddToLoadingQueue(std::move(request));
    return true;
}

void VorlaScreenManager::AddToLoadingQueue(ScreenResourceRequest request) {
    // Only a load that ends in an opening makes the gestures wait. ProcessLoadingQueues lifts this
    // once both queues are empty.
    if (request.m_openOnLoad) GestureController::SetWaitingForScreens(true);
    ScreenResource& resource = *m_byIndex[static_cast<size_t>(request.m_resourceIndex)];
    // The flag keeps each element to a single load. It is taken back when the load fails, so that
    // the element can be asked for again.
    if (!resource.m_loadRequested) {
        resource.m_loadRequested = true;
        m_awaitingLoadQueue.push_back(std::move(request));
        return;
    }
    // It joins the load that is under way: to open counts more than to prepare,
    // and of two payloads the later.
    for (auto* queue : {&m_awaitingLoadQueue, &m_loadingQueue}) {
        for (ScreenResourceRequest& pending : *queue) {
            if (pending.m_resourceIndex != request.m_resourceIndex) continue;
            // Leaves the pending one alone if the new request brings neither a payload nor a new
            // wish to open. A preparing load that is now to be opened goes on below, and so does a
            // second opening with another payload, which replaces the first.
            if ((pending.m_openOnLoad || !request.m_openOnLoad) && request.m_payload.IsNone()) return;
            pending.m_openOnLoad = request.m_openOnLoad;
            pending.m_payload = std::move(request.m_payload);
            pending.m_isForward = request.m_isForward;
            pending.m_isImmediate = request.m_isImmediate;
            return;
        }
    }
}

bool VorlaScreenManager::LoadNextAsync() {
    // Loads that still wait for their preload task don't count, so they take no place from the
    // others.
    const auto active = std::ranges::count(m_loadingQueue, false, &ScreenResourceRequest::m_isTask);
    if (m_awaitingLoadQueue.empty() || active >= m_maxActiveLoads) return false;
    m_loadingQueue.push_back(std::move(m_awaitingLoadQueue.front()));
    m_awaitingLoadQueue.erase(m_awaitingLoadQueue.begin());
    m_loadingQueue.back().m_startFrame = GetWorld().Time().frame;
    return true;
}

// Finishes the loads begun in an earlier frame, then begins at most one new one.
void VorlaScreenManager::ProcessLoadingQueues() {
    const int64_t frame = GetWorld().Time().frame;
    for (size_t i = 0; i < m_loadingQueue.size();) {  // what opens may ask for more
        ScreenResourceRequest& request = m_loadingQueue[i];
        // A load begun in this frame stays until the next. One held by a preload task stays until
        // that task clears m_isTask.
        if (request.m_isTask || request.m_startFrame >= frame) {
            ++i;
            continue;
        }
        // Moved out and erased before TemplateLoaded runs, because the hooks of the opening may
        // change the queues and the reference would no longer hold. After the erase, i already
        // stands at the next entry.
        const ScreenResourceRequest arrived = std::move(request);
        m_loadingQueue.erase(m_loadingQueue.begin() + static_cast<std::ptrdiff_t>(i));
        TemplateLoaded(arrived);
    }
    LoadNextAsync();
    if (m_awaitingLoadQueue.empty() && m_loadingQueue.empty()) GestureController::SetWaitingForScreens(false);
}

void VorlaScreenManager::TemplateLoaded(const ScreenResourceRequest& request) {
    ScreenResource& resource = *m_byIndex[static_cast<size_t>(request.m_resourceIndex)];
    const EnumValue name = ResourceIndexToEnum(request.m_resourceIndex);
    const bool isScreen = name.type == &EnumTypeOf(ScreenNames{});
    if (request.m_path.empty()) {
        LogInfo(resource.m_id + " isn't built yet and counts as closed");
        resource.m_loadRequested = false;
        // GoToScreen closed the old screen when it made the request, so that one is opened again.
        // The failure below needs the same.
        if (isScreen && request.m_openOnLoad) StayOnScreen();
        return;
    }
    const Object* asset = FindTemplate(request.m_path);
    if (!asset || !asset->Find<VorlaScreenBase>()) {
        LogError("There is no " + resource.m_id + ": '" + request.m_path +
                     (asset ? "' has no class of a screen" : "' can't be loaded"),
                 this);
        resource.m_loadRequested = false;
        if (isScreen && request.m_openOnLoad) StayOnScreen();
        return;
    }

    Object& object = Clone(*asset, {.parent = &GetObject()});
    if (!object.IsActive()) {
        LogWarning("The template of '" + object.Name() +
                       "' is inactive. Activating it is very slow: please leave screen templates active.",
                   this);
        object.SetActive(true);
    }
    VorlaScreenBase& screen = *object.Find<VorlaScreenBase>();
    screen.m_isPopup = name.type == &EnumTypeOf(PopupNames{});
    screen.m_isOverlay = name.type == &EnumTypeOf(OverlayNames{});
    if (screen.m_isPopup) {
        screen.m_popupName = static_cast<PopupNames>(name.number);
        // Read before the popup is raised for the first time, so it keeps the order given by the
        // template, to which RaycastPopupSortingOrder can return later.
        screen.m_defaultSorting = screen.GetLowestSortingOrder();
    } else if (isScreen) {
        screen.m_screenName = static_cast<ScreenNames>(name.number);
        if (!screen.m_setOverlays) {
            LogError(
                "'" + resource.m_id + "' doesn't say which overlays it wants: overlays=\"TopBar, BottomBar\" or \"\"",
                this);
        }
    }
    if (!screen.m_isPopup && request.m_isForward) RememberSource(screen);
    // Entered before any content or hook, so code that runs in them finds the element and does not
    // ask for it a second time.
    resource.m_instance = &screen;

    // RefreshContent reaches those who are registered at that moment, so the panels have to join
    // before the first payload goes out.
    for (auto* panel : object.FindAllInChildren<ScreenTransitionListener>()) panel->Join();
    screen.RefreshContent(request.m_payload);
    if (!request.m_openOnLoad) {
        // Prepared only: it goes through the whole closing although nobody saw it, since its
        // m_isOpen is still true.
        screen.CloseImmediate(false);
    } else {
        // Both sort the canvases before the opening, so the element does not show at a wrong
        // depth, and the collision check still sees the previous screen as the current one.
        if (screen.m_isPopup) RaycastPopupSortingOrder(screen);
        if (isScreen) CheckForScreenCollision(screen);
        if (request.m_isImmediate)
            screen.OpenImmediate(false);
        else
            screen.Open();
    }
    OnScreenCreated(screen);
}

// Turns the loads that wait at the start into tasks, one for each template. The requests move to
// the loading queue marked m_isTask, and ProcessLoadingQueues passes them over until their task
// has run.
DelayableScheduler::TaskQueue VorlaScreenManager::CreatePreloadTasks() {
    Initialize();
    DelayableScheduler::TaskQueue tasks;
    for (ScreenResourceRequest& waiting : m_awaitingLoadQueue) {
        waiting.m_isTask = true;
        // The index is copied before the request is moved away, and the manager is held by a Ref
        // because it may be gone when the task runs.
        tasks.AppendTask([manager = Ref<VorlaScreenManager>(this), index = waiting.m_resourceIndex] {
            if (!manager) return;
            const std::string path = manager->m_byIndex[static_cast<size_t>(index)]->TemplatePath();
            if (!path.empty()) FindTemplate(path);  // kept from now on
            for (ScreenResourceRequest& request : manager->m_loadingQueue) {
                // Releases the request; the next ProcessLoadingQueues builds the element from the
                // template that is now at hand.
                if (request.m_resourceIndex == index) request.m_isTask = false;
            }
        });
        m_loadingQueue.push_back(std::move(waiting));
    }
    m_awaitingLoadQueue.clear();
    return tasks;
}

// Begins loads until no place is free and waits a frame only then. It ends when nothing waits any
// more; ProcessLoadingQueues does the finishing.
Routine VorlaScreenManager::PreloadAsync() {
    while (!m_awaitingLoadQueue.empty()) {
        if (!LoadNextAsync()) co_await NextFrame();
    }
}
