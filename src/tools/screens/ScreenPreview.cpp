/*
 * Starts the game on a made-up phone, opens one screen, popup or overlay in it, fills it with
 * sample values and either saves pictures or shows it in a window. PreviewScreen looks up the
 * name, makes the phone and then a Preview, whose Open has to succeed before Save is called. In
 * the window the asset files are watched, and a change throws the Preview away and builds another
 * on the same phone. Samples are found by a path through fields, object names and list items, and
 * the kind of a sample decides what it changes.
 */
#include "tools/screens/ScreenPreview.h"

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <thread>

#include "engine/audio/Audio.h"
#include "engine/base/Files.h"
#include "engine/base/Json.h"
#include "engine/base/Log.h"
#include "engine/device/HostInfo.h"
#include "engine/input/Input.h"
#include "engine/physics/Physics.h"
#include "engine/render/Graphics.h"
#include "engine/render/Sprite.h"
#include "engine/render/Texture.h"
#include "engine/render/Window.h"
#include "engine/scene/Resources.h"
#include "engine/scene/Template.h"
#include "engine/ui/UIImage.h"
#include "engine/ui/UISystem.h"
#include "foundation/EventCodes.h"
#include "foundation/EventSubscriptions.h"
#include "game/shell/Game.h"
#include "phone/Phone.h"
#include "ui/framework/VorlaScreenManager.h"
#include "ui/framework/VorlaScrollRect.h"
#include "ui/framework/VorlaScrollerItem.h"
#include "ui/framework/VorlaText.h"

namespace fs = std::filesystem;

namespace {

constexpr double k_frame = 1 / 30.0;
constexpr auto k_lookForChanges = std::chrono::milliseconds(250);

// --- Sample values

// What a class on `root` keeps as m_name or, in a list, as its item `index`.
Object* FindInFields(const Object& root, const std::string& name, size_t index) {
    // Goes on to the next class when a field of that name leads to no object: an empty reference,
    // a list that is too short, or a type that is no reference.
    for (Component* component : root.Components()) {
        const Field* field = component->GetType().record->FindField(name);
        if (!field) continue;
        const Type* type = &field->type();
        void* at = field->In(static_cast<void*>(component));
        if (type->kind == Type::Kind::List && index < type->count(at)) {
            at = type->item(at, index);
            type = &type->element();
        }
        if (type->kind != Type::Kind::Ref) continue;
        Tracked* target = type->target(at);
        if (auto* part = dynamic_cast<Component*>(target)) return &part->GetObject();
        if (auto* object = dynamic_cast<Object*>(target)) return object;
    }
    return nullptr;
}

// For rows.3/title the step is rows.3, with the name rows and the index 3; title is then looked
// for inside what that gives. Fields of the classes on root go before names of objects in its
// tree.
Object* FindElement(Object& root, const std::string& path) {
    const size_t slash = path.find('/');
    const std::string step = path.substr(0, slash);
    const size_t dot = step.find('.');
    const std::string name = step.substr(0, dot);
    const int index = dot == step.npos ? -1 : std::atoi(step.c_str() + dot + 1);

    Object* found = FindInFields(root, name, static_cast<size_t>(std::max(index, 0)));
    if (!found) {
        root.EachInTree(Inactive::Include, [&](Object& object) {
            if (&object != &root && object.Name() == name) found = &object;
            return !found;
        });
    }
    // Items are matched by the number they carry, not by their place among the list's items. A
    // number without an item gives null, and so the error in ShowSamples.
    if (const auto* list = found && index >= 0 ? found->Find<VorlaScrollRect>() : nullptr) {
        const auto item = std::ranges::find(list->Items(), index, &VorlaScrollerItem::Index);
        found = item == list->Items().end() ? nullptr : &(*item)->GetObject();
    }
    return !found || slash == path.npos ? found : FindElement(*found, path.substr(slash + 1));
}

// Of the element itself, else of what a part calls its value, else of the first inside.
template <class T>
T& PartOf(Object& element) {
    T* part = element.Find<T>();
    const Object* value = part ? nullptr : element.FindInTree("value");
    if (value) part = value->Find<T>();
    if (!part) part = element.FindInChildren<T>(Inactive::Include);
    if (!part) throw std::runtime_error("nothing in it can show that");
    return *part;
}

// A bool switches the element on or off, another value that isn't text is a number of list items,
// and text goes by its first character: a star names a picture, a percent sign a fill, so %40
// gives 0.4, and an at sign a text to localise. Other text is shown as it is.
void Show(Object& element, const Value& sample) {
    if (sample.GetKind() == Value::Kind::Bool) return element.SetActive(sample.AsBool());
    if (!sample.IsText()) return PartOf<VorlaScrollRect>(element).SetItemCount(sample.AsInt());
    // Empty text has no first character to cut off; substr(1) on it would throw.
    const std::string text = sample.AsText(), rest = text.substr(text.empty() ? 0 : 1);
    if (text.starts_with('*')) {
        const auto picture = Sprite::Find(rest);
        if (!picture) throw std::runtime_error("there is no picture '" + rest + "'");
        if (auto* raw = element.Find<UIRawImage>()) return raw->SetTexture(picture->m_texture);
        return PartOf<UIImage>(element).SetSprite(picture);
    }
    if (text.starts_with('%')) return PartOf<UIImage>(element).SetFillAmount(std::strtof(rest.c_str(), nullptr) / 100);
    UIText& words = PartOf<UIText>(element);
    words.GetObject().SetActive(true);  // a popup without a record hides them
    words.SetText(text.starts_with('@') ? VorlaText::Localise(rest) : text);
}

void ShowSamples(Object& root, const std::string& screen) {
    const std::string file = FindAssetFile("screens/samples", ".json");
    const Value samples = ParseContentJson(ReadText(file), file)[screen];
    if (!samples.IsMap()) return;
    for (const auto& [path, sample] : *samples.Map()) {
        // Inside the loop, so one wrong path costs its own sample and not the rest.
        try {
            Object* element = FindElement(root, path);
            if (!element) throw std::runtime_error("there is no such element");
            Show(*element, sample);
        } catch (const std::exception& error) {
            LogError(file + ": " + screen + ", " + path + ": " + error.what());
        }
    }
}

// --- The game around it

EnumValue FindName(const std::string& text) {
    // Runs over screens, popups and overlays alike until None, which marks the end of the numbers
    // and so also means not found.
    for (int index = 0;; ++index) {
        const EnumValue name = VorlaScreenManager::ResourceIndexToEnum(index);
        if (name == ScreenNames::None || name.type->TextOf(name.number) == text) return name;
    }
}

// A grown-up's phone with a game that has all trucks and stages, in a folder of its own.
class PreviewPhone {
public:
    PreviewPhone() : m_folder(fs::temp_directory_path() / "screen-preview-XXXXXX") {
        // Puts other characters in place of the six X, in the string itself, so m_folder holds the
        // real name from here on.
        if (!mkdtemp(m_folder.data())) throw std::runtime_error("There is no room for a game in " + m_folder);
        WriteFile(m_folder + "/engine.json", R"({"PlayerAgeGroup": 3})");
        WriteFile(m_folder + "/save.dat", "{}");
        WriteFile(m_folder + "/phone/outcomes.json", R"({"ConsentPlatform.Ask": "succeed"})");
        // The host has to know the folders before a Preview starts the game, so PreviewScreen
        // makes the phone first.
        TheHost().dataFolder = m_folder;
        TheHost().phoneFolder = m_folder + "/phone";
        TheHost().arguments.insert(TheHost().arguments.end(), {"-skiptutorial", "-unlockAll"});
    }
    ~PreviewPhone() {
        FinishWriting();
        fs::remove_all(m_folder);
    }

private:
    std::string m_folder;
};

class Preview {
public:
    Preview() {
        m_world.Service<Input>();
        m_world.Service<Audio>();
        m_world.Service<Physics>();
        m_world.Service<Graphics>().m_isOn = false;  // the last picture stays until the new one is complete
        m_world.Service<UISystem>();
        m_world.Service<Phone>();
    }

    bool Open(EnumValue name) {
        bool hasStarted = false;
        // Subscribed before the scene is loaded, so a start during loading isn't missed.
        const RouterSubscription onStart(EventRouter::Global(),
                                         [&](const EnumValue&, const Value&) { hasStarted = true; },
                                         {BootCodes::BOOT_GameStarted});
        LoadSceneFile("Boot");
        // About 600 frames at most, each 1/30 s of game time; nothing here waits for the clock.
        for (double time = 0; time < 20 && !hasStarted; time += k_frame) m_world.Frame(k_frame);
        const std::string text = name.type->TextOf(name.number);
        if (!hasStarted) return Fail("The game around " + text + " doesn't start");
        Game::Get()->AcceptTermsOfService(false, false, "");
        EventRouter::Global().RouteEvent(VorlaUIEventCode::ClosePopup, PopupNames::TermsOfServicePopup);
        Wait(1.5);  // the splash screen fades away

        // What is neither a screen nor a popup is opened as an overlay.
        const bool isScreen = name.type == &EnumTypeOf(ScreenNames{}), isPopup = name.type == &EnumTypeOf(PopupNames{});
        EventRouter::Global().RouteEvent(isScreen  ? VorlaUIEventCode::GoToScreen
                                         : isPopup ? VorlaUIEventCode::OpenPopup
                                                   : VorlaUIEventCode::OpenOverlay,
                                         name);
        Wait(3);  // all that flies in has arrived
        const VorlaScreenBase* screen = Game::ScreenManager()->FindScreen(name);
        if (!screen) return Fail(text + " can't be shown; is there a file for it below assets/screens?");
        if (!screen->IsOpen()) return Fail(text + " closes by itself where it has nothing to do, as here");
        // Comes after the screen has opened, or values that it sets meanwhile could go over the
        // samples.
        ShowSamples(screen->GetObject(), text);
        Wait(0.2);  // lists and letters settle
        return true;
    }

    // As on a television, a long phone and a tablet.
    bool Save(const fs::path& picture) {
        // A picture named shop.png leads to shop.png, shop-20x9.png and shop-4x3.png.
        for (const auto& [size, ending] :
             {std::pair{Vec2(1280, 720), ""}, {Vec2(1600, 720), "-20x9"}, {Vec2(1280, 960), "-4x3"}}) {
            Window::OpenOffscreen(static_cast<int>(size.x), static_cast<int>(size.y));
            m_world.Service<UISystem>().SetScreenSize(size);
            Wait(0.2);  // lists and letters settle
            const auto drawn = m_world.Service<Graphics>().Capture();
            fs::path file = picture;
            file.replace_filename(picture.stem().string() + ending + picture.extension().string());
            if (!drawn || !drawn->SaveImage(file)) return false;
        }
        return true;
    }

    // Until somebody closes the window, which ends it with false, or `isOver`.
    bool RunUntil(const std::function<bool()>& isOver) {
        using Clock = std::chrono::steady_clock;
        m_world.Service<Graphics>().m_isOn = true;
        for (auto looked = Clock::now(); !m_world.IsQuitAsked();) {
            const auto start = Clock::now();
            m_world.Frame(k_frame);
            // isOver may walk through a whole folder, so it is asked at most four times a second
            // and not on each frame.
            if (start - looked > k_lookForChanges) {
                if (isOver()) return true;
                looked = start;
            }
            // Counted from the start of the frame, so the time spent on it is part of the 1/30 s,
            // and a slow frame isn't followed by a sleep.
            std::this_thread::sleep_until(start + std::chrono::duration<double>(k_frame));
        }
        return false;
    }

private:
    static bool Fail(const std::string& problem) {
        LogError(problem);
        return false;
    }
    void Wait(double seconds) {
        for (double time = 0; time < seconds; time += k_frame) m_world.Frame(k_frame);
    }
    World m_world;
};

// Other than before when any file was changed, added or taken away.
size_t StateOfAssets() {
    size_t state = 0;
    std::error_code gone;  // while an editor swaps a file
    for (const auto& file : fs::recursive_directory_iterator(AssetFolder(), gone)) {
        // With the error code, a file that has just vanished gives some other time instead of an
        // exception.
        const auto changed = file.last_write_time(gone).time_since_epoch().count();
        // Adding up the hashes makes the order in which the folder is read irrelevant, and an
        // overflow just wraps. The path is in it, so a renamed file shows as well.
        state += std::hash<std::string>()(file.path().string() + std::to_string(changed));
    }
    return state;
}

}  // namespace

bool PreviewScreen(const std::string& text, const std::string& picture) {
    const EnumValue name = FindName(text);
    if (name == ScreenNames::None) {
        LogError("There is no screen, popup or overlay '" + text + "'; ui/framework/ScreenNames.h has them all");
        return false;
    }
    SetLogConsole(true, LogKind::Error);
    setenv("SDL_AUDIODRIVER", "dummy", 1);
    const PreviewPhone phone;
    if (!picture.empty()) {
        Window::OpenOffscreen(1280, 720);
        Preview preview;
        return preview.Open(name) && preview.Save(picture);
    }

    Window::Open({.title = text});
    for (bool isWatching = true; isWatching;) {
        // Taken before the files are read, so a change made while the game starts is seen at the
        // first look.
        const size_t before = StateOfAssets();
        SetAssetFolder(std::string(AssetFolder()));  // finds new files
        // Lives for one round: its world is gone before the next round builds another, while the
        // phone stays.
        Preview preview;
        preview.Open(name);  // else the log says why, and the next change may mend it
        isWatching = preview.RunUntil([&] { return StateOfAssets() != before; });
    }
    return true;
}
