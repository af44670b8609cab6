#pragma once

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

#include "engine/input/Input.h"
#include "engine/render/Gfx.h"
#include "engine/render/Graphics.h"
#include "engine/render/Window.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/EventSystem.h"
#include "engine/ui/RectTransform.h"
#include "engine/ui/UISystem.h"
#include "engine/ui/UIText.h"

// Uses screens as a player does: looks for things by name or path, presses them
// with a finger through the whole way of an event, and reads what is written.
//
//   ScreenDriver player(world);
//   player.Press("PausePopup/resumeButton");
//   EXPECT_EQ(player.TextOf("coinText"), "1,350");
//   player.Picture("pause");   // with PICTURES=/tmp: /tmp/pause-16x9.png, -20x9 and -4x3
class ScreenDriver {
public:
    static constexpr double k_frame = 1.0 / 60;

    explicit ScreenDriver(World& world) : m_world(world), m_input(world.Service<Input>()) {
        world.Service<UISystem>();
        world.Service<Graphics>().m_isOn = false;  // only pictures are drawn
        if (!EventSystem::Current()) Object::Create("EventSystem").Add<EventSystem>();
    }

    void Frames(int count = 1) {
        for (int i = 0; i < count; ++i) m_world.Frame(k_frame);
    }
    void Wait(double seconds) { Frames(static_cast<int>(seconds / k_frame + 0.5)); }

    // What can be seen comes before what can't. A missing one fails the test and ends it.
    Object& Find(std::string_view nameOrPath) const {
        Object* hidden = nullptr;
        for (const Object* root : m_world.Roots()) {
            Object* found = nullptr;
            root->EachInTree(Inactive::Include, [&](Object& object) {
                const std::string path = "/" + object.Path();
                if (!path.ends_with("/" + std::string(nameOrPath))) return true;
                hidden = &object;
                if (IsSeen(object)) found = &object;
                return !found;
            });
            if (found) return *found;
        }
        if (hidden) return *hidden;
        throw std::runtime_error("there is no '" + std::string(nameOrPath) + "'");
    }
    static bool IsSeen(const Object& object) {
        if (!object.IsActiveInHierarchy()) return false;
        const Canvas* canvas = object.FindInParents<Canvas>();
        if (!canvas || !canvas->IsShown()) return false;
        for (const Object* above = &object; above; above = above->Parent()) {
            const CanvasGroup* group = above->Find<CanvasGroup>();
            if (group && group->Alpha() <= 0) return false;
        }
        return true;
    }
    bool IsSeen(std::string_view nameOrPath) const {
        try {
            return IsSeen(Find(nameOrPath));
        } catch (const std::runtime_error&) {
            return false;
        }
    }
    Vec2 MiddleOf(std::string_view nameOrPath) const { return RectOf(Find(nameOrPath)).ScreenRect().Centre(); }

    // --- Hands
    void Press(std::string_view nameOrPath) { Tap(MiddleOf(nameOrPath)); }
    void Tap(Vec2 pixel) {
        const int finger = m_input.HoldTouch(pixel);
        Frames(2);
        Release(finger);
    }
    int Hold(std::string_view nameOrPath) {  // the finger, to release it with
        const int finger = m_input.HoldTouch(MiddleOf(nameOrPath));
        Frames();
        return finger;
    }
    void Release(int finger) {
        m_input.ReleaseTouch(finger);
        Frames(2);
    }
    void Drag(std::string_view nameOrPath, Vec2 pixels, int frames = 10) {
        const Vec2 from = MiddleOf(nameOrPath);
        const int finger = m_input.HoldTouch(from);
        Frames();
        for (int i = 1; i <= frames; ++i) {
            m_input.MoveTouch(finger, from + pixels * (static_cast<float>(i) / static_cast<float>(frames)));
            Frames();
        }
        Release(finger);
    }
    void Click(std::string_view nameOrPath) {  // with the mouse
        m_input.MoveMouse(MiddleOf(nameOrPath));
        m_input.Press(MouseButton::Left);
        Frames();
        m_input.Release(MouseButton::Left);
        Frames(2);
    }
    void Strike(Key key) {
        m_input.Press(key);
        Frames();
        m_input.Release(key);
        Frames(2);
    }
    Input& Hands() { return m_input; }

    // --- Eyes
    std::string TextOf(std::string_view nameOrPath) const {
        const UIText* text = Find(nameOrPath).FindInChildren<UIText>();
        return text ? text->GetText() : std::string();
    }
    std::vector<std::string> Texts() const {  // all that are seen, in hierarchy order
        std::vector<std::string> texts;
        for (const UIText* text : m_world.FindAll<UIText>()) {
            if (text->IsRunning() && IsSeen(text->GetObject()) && !text->GetText().empty())
                texts.push_back(text->GetText());
        }
        return texts;
    }

    // For eyes: with PICTURES=folder it leaves the next frame there, in three shapes of screen.
    void Picture(const std::string& name) {
        if (!std::getenv("PICTURES")) return;
        const Vec2 before = m_world.Service<UISystem>().ScreenSize();
        PictureIn(name + "-16x9", {1280, 720});
        PictureIn(name + "-20x9", {1600, 720});
        PictureIn(name + "-4x3", {1280, 960});
        m_world.Service<UISystem>().SetScreenSize(before);
    }
    // Draws the next frame in any case, into $PICTURES or /tmp/pictures. The first call opens an offscreen window.
    void PictureIn(const std::string& name, Vec2 size) {
        Window::OpenOffscreen(static_cast<int>(size.x), static_cast<int>(size.y));
        m_world.Service<UISystem>().SetScreenSize(size);
        m_world.Service<Graphics>().m_isOn = true;
        for (int i = 0; i < 6; ++i) m_world.Frame(0);  // lists and letters have settled
        m_world.Service<Graphics>().m_isOn = false;
        const char* chosen = std::getenv("PICTURES");
        const std::string folder = chosen ? chosen : "/tmp/pictures";
        std::filesystem::create_directories(folder);
        EXPECT_TRUE(Gfx::Screen()->SaveImage(folder + "/" + name + ".png"));
    }

private:
    World& m_world;
    Input& m_input;
};
