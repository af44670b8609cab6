/*
 * Lets components draw debug panels with Dear ImGui and hands the finished triangles to the game's
 * pen. In the Layout phase, Run feeds in the input, calls each drawer whose owner is running and
 * closes what it left open; DrawOverlay later turns the result into pixels. Panels work in units
 * with y pointing down, and m_scale is the pixels of one unit. m_open is the stack of begun
 * groups, while m_names, m_controls and m_texts describe the latest run, so that Press can work a
 * control by its name in the next one.
 */
#include "engine/ui/DebugGui.h"

#include <imgui/imgui.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <limits>
#include <optional>
#include <span>

#include "engine/base/Guard.h"
#include "engine/input/Input.h"
#include "engine/render/FontFile.h"
#include "engine/render/Gfx.h"
#include "engine/render/Graphics.h"
#include "engine/render/Texture.h"
#include "engine/scene/World.h"

namespace {

constexpr float k_letterSize = 18, k_padding = 10, k_notch = 60;  // units
constexpr Colour k_plain{0.93f, 0.95f, 1, 1};

// The constructor puts our key codes into KeyMap and StartFrame uses the same codes as indices
// into KeysDown, so each must lie within that array.
constexpr std::pair<ImGuiKey_, Key> k_keys[] = {{ImGuiKey_Tab, Key::Tab},
                                                {ImGuiKey_LeftArrow, Key::Left},
                                                {ImGuiKey_RightArrow, Key::Right},
                                                {ImGuiKey_UpArrow, Key::Up},
                                                {ImGuiKey_DownArrow, Key::Down},
                                                {ImGuiKey_Home, Key::Home},
                                                {ImGuiKey_End, Key::End},
                                                {ImGuiKey_Delete, Key::Delete},
                                                {ImGuiKey_Backspace, Key::Backspace},
                                                {ImGuiKey_Enter, Key::Return},
                                                {ImGuiKey_Escape, Key::Escape},
                                                {ImGuiKey_A, Key::A},
                                                {ImGuiKey_C, Key::C},
                                                {ImGuiKey_V, Key::V},
                                                {ImGuiKey_X, Key::X}};

ImVec4 ToGui(const Colour& colour) { return {colour.r, colour.g, colour.b, colour.a}; }

// A piece of text in one colour.
struct Piece {
    std::string text;
    // Empty: the colour that the caller of Write gives.
    std::optional<Colour> colour;
    bool isBold = false;
};

// Takes exactly eight digits, alpha included: "color=#ff8000ff" gives red 1, green 128 / 255, blue
// 0 and alpha 1. Any other length is no colour tag, and Split then shows it as text.
std::optional<Colour> ReadColour(const std::string& tag) {  // color=#rrggbbaa
    constexpr std::string_view k_start = "color=#";
    if (!tag.starts_with(k_start) || tag.size() != k_start.size() + 8) return std::nullopt;
    const auto bits = static_cast<uint32_t>(std::strtoul(tag.c_str() + k_start.size(), nullptr, 16));
    const auto part = [bits](int shift) { return static_cast<float>(bits >> shift & 0xff) / 255; };
    return Colour{part(24), part(16), part(8), part(0)};
}

// Cuts a text at its tags: "a<b>c</b>d" gives "a", a bold "c" and "d". There is always at least
// one piece, and pieces may be empty.
std::vector<Piece> Split(const std::string& text) {
    std::vector<Piece> pieces{{}};
    for (size_t i = 0; i < text.size(); ++i) {
        const size_t end = text[i] == '<' ? text.find('>', i) : text.npos;
        const std::string tag = end == text.npos ? "" : text.substr(i + 1, end - i - 1);
        // A new piece inherits both settings, so a colour goes on through a bold part and the
        // other way round.
        Piece next{.text = {}, .colour = pieces.back().colour, .isBold = pieces.back().isBold};
        if (tag == "b" || tag == "/b") {
            next.isBold = tag == "b";
        } else if (const auto colour = ReadColour(tag); colour || tag == "/color") {
            // For "/color" the value is empty, which ends colouring altogether; an outer colour
            // doesn't come back.
            next.colour = colour;
        } else {
            // An unknown tag, or a '<' that nothing closes, is ordinary text. Only this one letter
            // is taken, so a real tag further on is still found.
            pieces.back().text += text[i];
            continue;
        }
        pieces.push_back(next);
        // On the '>', which the loop then steps over.
        i = end;
    }
    return pieces;
}

std::string Plain(const std::string& text) {
    std::string plain;
    for (const Piece& piece : Split(text)) plain += piece.text;
    return plain;
}

float WidthOf(const std::string& text) { return ImGui::CalcTextSize(Plain(text).c_str()).x; }

}  // namespace

DebugGui::DebugGui(World& world) : m_world(world), m_context(ImGui::CreateContext()) {
    ImGui::SetCurrentContext(m_context);
    ImGuiIO& io = ImGui::GetIO();
    // Keeps the library from writing window positions to a file.
    io.IniFilename = nullptr;
    // Promises that the renderer adds each command's VtxOffset to its indices, as DrawOverlay
    // does; lists can then outgrow 16-bit indices.
    io.BackendFlags |= ImGuiBackendFlags_RendererHasVtxOffset;
    for (const auto& [key, ours] : k_keys) io.KeyMap[key] = static_cast<int>(ours);
    io.ClipboardUserData = this;
    io.GetClipboardTextFn = [](void* gui) {
        // Static, because the library goes on reading the returned pointer after this function has
        // ended.
        static std::string text;
        text = static_cast<DebugGui*>(gui)->m_world.Service<Input>().Clipboard();
        return text.c_str();
    };
    io.SetClipboardTextFn = [](void* gui, const char* text) {
        static_cast<DebugGui*>(gui)->m_world.Service<Input>().SetClipboard(text);
    };

    ImGuiStyle& style = ImGui::GetStyle();
    style.WindowPadding = style.ItemSpacing = {k_padding, 6};
    style.FramePadding = {k_padding, 5};
    style.WindowRounding = style.ChildRounding = style.FrameRounding = style.GrabRounding = 5;
    style.WindowBorderSize = style.ChildBorderSize = 0;
    style.ScrollbarSize = 16;
    style.WindowMinSize = {1, 1};
    style.DisabledAlpha = 0.4f;
    style.Colors[ImGuiCol_Text] = ToGui(k_plain);
    style.Colors[ImGuiCol_FrameBg] = {0.04f, 0.07f, 0.15f, 1};
    style.Colors[ImGuiCol_ScrollbarBg] = {0, 0, 0, 0.2f};

    world.Service<Graphics>().Add(*this);
    // Who types a name mustn't drive: while a field has the cursor, the game reads idle hands.
    world.OnPhase(Phase::Pointer, 100, [this] { Cover(m_isTyping); });
    world.OnPhase(Phase::Layout, 100, [this] {
        // Cover acts only while m_isTyping is set, so the cover must come off before Run renews
        // that flag. The panels then read the real input, and the game is covered again only if a
        // field still has the cursor.
        Cover(false);
        Run();
        // When no drawer ran, no frame was begun, and WantTextInput would be a leftover from an
        // earlier one.
        m_isTyping = m_isDrawn && ImGui::GetIO().WantTextInput;
        Cover(m_isTyping);
    });
}

DebugGui::~DebugGui() {
    // Asks only for an existing service: Service would make a new one while the world is ending.
    if (Graphics* graphics = m_world.ServiceIfMade<Graphics>()) graphics->Remove(*this);
    ImGui::DestroyContext(m_context);
}

void DebugGui::OnDraw(Component& owner, std::function<void()> draw) { m_drawers.push_back({&owner, std::move(draw)}); }

// The scale is 0 until the first letters are made; until then a unit counts as a pixel.
Vec2 DebugGui::Size() const { return Vec2(Gfx::ScreenWidth(), Gfx::ScreenHeight()) / (m_scale > 0 ? m_scale : 1); }

void DebugGui::Cover(bool isCovered) {
    if (m_isTyping) m_world.Service<Input>().SetCovered(isCovered);
}

void DebugGui::Run() {
    m_texts.clear();
    m_controls.clear();
    m_names.clear();
    std::erase_if(m_drawers, [](const Drawer& drawer) { return !drawer.owner; });
    m_isDrawn = std::ranges::any_of(m_drawers, [](const Drawer& drawer) { return drawer.owner->IsRunning(); });
    // A press that was asked for stays in m_pressed until a frame is really drawn.
    if (!m_isDrawn) return;

    StartFrame();
    for (size_t i = 0; i < m_drawers.size(); ++i) {
        // A drawer may call OnDraw, which can move the list's memory; the copy keeps the running
        // function alive. One added this way is still drawn in this run.
        const Drawer drawer = m_drawers[i];  // the list may grow
        if (!drawer.owner || !drawer.owner->IsRunning()) continue;
        ImGui::SetNextWindowPos({0, 0});
        ImGui::SetNextWindowSize(ImGui::GetIO().DisplaySize);
        // No padding, so that a panel's origin is the corner of the screen. It is popped right
        // after Begin, and the areas inside get the usual padding.
        ImGui::PushStyleVar(ImGuiStyleVar_WindowPadding, {0, 0});
        ImGui::Begin(("drawer " + std::to_string(i)).c_str(), nullptr,
                     ImGuiWindowFlags_NoDecoration | ImGuiWindowFlags_NoBackground | ImGuiWindowFlags_NoMove);
        ImGui::PopStyleVar();
        // One failing panel is logged and the others still draw. Try has closed its groups by
        // then, so End meets the Begin above.
        Try(drawer.draw,
            [&](const std::exception& error) { LogException("a debug panel", error, drawer.owner.Get()); });
        ImGui::End();
    }
    ImGui::Render();
    // A press that no control took is dropped here, so it can't hit a control that appears much
    // later.
    m_pressed.clear();
}

void DebugGui::StartFrame() {
    ImGui::SetCurrentContext(m_context);
    // Has to come before NewFrame, since the letters can't be replaced in the middle of a frame.
    if (m_scale != m_wantedScale) MakeLetters();
    const Input& input = m_world.Service<Input>();
    ImGuiIO& io = ImGui::GetIO();
    const Vec2 screen{Gfx::ScreenWidth(), Gfx::ScreenHeight()}, pointer = input.PointerPosition();
    io.DisplaySize = {screen.x / m_scale, screen.y / m_scale};
    // The library demands a time above zero. Real time keeps the panels alive when the game's time
    // scale is 0.
    io.DeltaTime = std::max(1e-4f, static_cast<float>(m_world.Time().realDelta));
    // The pointer counts y from the bottom, the library from the top: at a scale of 2, y = 1000 on
    // a screen 1080 high becomes 40.
    io.MousePos = {pointer.x / m_scale, (screen.y - pointer.y) / m_scale};
    // A finger acts as the left button until it is lifted or cancelled.
    io.MouseDown[0] = input.IsDown(MouseButton::Left) || std::ranges::any_of(input.Touches(), [](const Touch& touch) {
                          return touch.phase != TouchPhase::Ended && touch.phase != TouchPhase::Canceled;
                      });
    io.MouseWheel = input.Wheel().y;
    for (const auto& [key, ours] : k_keys) io.KeysDown[static_cast<int>(ours)] = input.IsDown(ours);
    io.KeyCtrl = input.IsDown(Key::LeftCtrl) || input.IsDown(Key::RightCtrl);
    io.KeyShift = input.IsDown(Key::LeftShift) || input.IsDown(Key::RightShift);
    io.AddInputCharactersUTF8(input.TypedText().c_str());
    ImGui::NewFrame();
}

// Drawn at the size at which they will be seen, or they would blur.
void DebugGui::MakeLetters() {
    m_scale = m_wantedScale;
    ImFontAtlas& atlas = *ImGui::GetIO().Fonts;
    atlas.Clear();
    // The library draws the curves of the game's own font badly, but not its arrows, which the other one lacks.
    static constexpr ImWchar k_letters[] = {0x20, 0x17f, 0x400, 0x4ff, 0x2010, 0x2044, 0x20ac, 0x20ac, 0};
    // Pairs of first and last letter, ended by 0. Static, since the library keeps only the pointer
    // until it builds the atlas.
    static constexpr ImWchar k_arrows[] = {0x2190, 0x2193, 0};
    const std::string letters = FindFontFile("Play-Regular"), arrows = FindFontFile("Dosis-Medium");
    ImFontConfig look;
    look.SizePixels = std::round(k_letterSize * m_scale);
    if (letters.empty())
        atlas.AddFontDefault(&look);
    else
        atlas.AddFontFromFileTTF(letters.c_str(), look.SizePixels, &look, k_letters);
    // Adds the arrows to the font before it instead of starting a second one.
    look.MergeMode = true;
    if (!arrows.empty()) atlas.AddFontFromFileTTF(arrows.c_str(), look.SizePixels, &look, k_arrows);

    unsigned char* pixels = nullptr;
    int width = 0, height = 0;
    atlas.GetTexDataAsRGBA32(&pixels, &width, &height);
    m_letters = std::make_shared<Texture>(width, height);
    m_letters->SetPixels({reinterpret_cast<const Colour32*>(pixels), static_cast<size_t>(width) * height});
    m_letters->SetFilter(TextureFilter::Bilinear);
    // The pixels belong to the atlas, so this must follow SetPixels. The measures of the letters
    // stay for layout.
    atlas.ClearTexData();
    // Letters are made in pixels but laid out in units: at a scale of 1.5 they are 27 pixels high
    // and count as 18 units, which DrawOverlay multiplies back to 27.
    ImGui::GetIO().FontGlobalScale = 1 / m_scale;
}

// Closes only what draw itself began, so a Try inside a panel leaves the outer groups open. On an
// error they are closed before onError runs, and whatever that draws stands outside the broken
// groups.
void DebugGui::Try(const std::function<void()>& draw, const std::function<void(const std::exception&)>& onError) {
    const size_t depth = m_open.size();
    const auto closeAll = [&] {
        while (m_open.size() > depth) Close();
    };
    try {
        draw();
        closeAll();
    } catch (const std::exception& error) {
        closeAll();
        onError(error);
    }
}

// --- Where things stand

void DebugGui::Place(float width) {
    if (!IsInRow()) return;
    // The first thing starts the row's own line; SameLine would tie it to what was there before.
    if (!m_open.back().isFirst) {
        ImGui::SameLine();
        // Breaks the row when the thing doesn't fit: one 200 wide with 150 left goes to the next
        // line.
        if (width > ImGui::GetContentRegionAvail().x) ImGui::NewLine();
    }
    m_open.back().isFirst = false;
}

void DebugGui::BeginRow() {
    // A row within a row is itself one thing of the outer row, so it takes its place before it is
    // pushed.
    Place();
    ImGui::BeginGroup();
    m_open.push_back({Kind::Row});
}

void DebugGui::EndRow() {
    if (IsInRow()) Close();
}

void DebugGui::BeginGroup(float indent) {
    Place();
    ImGui::BeginGroup();
    if (indent > 0) ImGui::Indent(indent);
    m_open.push_back({.kind = Kind::Group, .indent = indent});
}

// The background is drawn first, so its height is that of the frame before.
void DebugGui::BeginFrame(const DebugStyle& style) {
    Place();
    const ImGuiID id = ImGui::GetID(Named("frame").c_str());
    const ImVec2 from = ImGui::GetCursorScreenPos();
    // Nothing is stored the first time, so the height is 0 and the background appears one frame
    // later. Close stores the measured height under the same id.
    const float height = ImGui::GetStateStorage()->GetFloat(id), width = ImGui::GetContentRegionAvail().x;
    ImGui::GetWindowDrawList()->AddRectFilled(from, {from.x + width, from.y + height},
                                              ImGui::ColorConvertFloat4ToU32(ToGui(style.back)), 6);
    ImGui::BeginGroup();
    // An empty item still costs one line spacing, which makes the margin above the contents; the
    // one in Close makes the margin below.
    ImGui::Dummy({width, 0});
    ImGui::Indent(k_padding);
    m_open.push_back({.kind = Kind::Frame, .indent = k_padding, .frame = id});
}

void DebugGui::BeginScroll(const std::string& name, float height) {
    Place();
    // The name is what the library keeps the scroll position by. Its result can be ignored,
    // because EndChild is due either way.
    ImGui::BeginChild(Named(name).c_str(), {0, height});
    m_open.push_back({Kind::Scroll});
}

void DebugGui::BeginArea(const Rect& area, const DebugStyle& style) {
    ImGui::SetCursorScreenPos({area.x, area.y});
    ImGui::PushStyleColor(ImGuiCol_ChildBg, ToGui(style.back));
    // Without a border, a child gets its padding only through the AlwaysUseWindowPadding flag.
    ImGui::BeginChild(Named("area").c_str(), {area.width, area.height}, false,
                      ImGuiWindowFlags_AlwaysUseWindowPadding | ImGuiWindowFlags_NoScrollbar);
    ImGui::PopStyleColor();
    m_open.push_back({Kind::Area});
}

void DebugGui::End() {
    // Leaves a row to EndRow. With nothing open it does nothing, so a spare End does no harm to
    // the stack.
    if (!m_open.empty() && m_open.back().kind != Kind::Row) Close();
}

// Needs an open group. What was begun last is ended first, as the library requires.
void DebugGui::Close() {
    const Open open = m_open.back();
    m_open.pop_back();
    if (open.indent > 0) ImGui::Unindent(open.indent);
    if (open.kind == Kind::Frame) {
        ImGui::Dummy({0, 0});
        ImGui::EndGroup();
        // The last item is now the group just ended, so this is the full height that BeginFrame
        // will fill next time.
        return ImGui::GetStateStorage()->SetFloat(open.frame, ImGui::GetItemRectSize().y);
    }
    if (open.kind == Kind::Row || open.kind == Kind::Group) return ImGui::EndGroup();
    // A finger pulls what it lies on; the mouse has its wheel.
    if (open.kind == Kind::Scroll && ImGui::IsWindowHovered(ImGuiHoveredFlags_AllowWhenBlockedByActiveItem)) {
        for (const Touch& touch : m_world.Service<Input>().Touches()) {
            // A finger moving up by 30 pixels at a scale of 1.5 scrolls 20 units further down.
            ImGui::SetScrollY(ImGui::GetScrollY() + touch.delta.y / m_scale);
        }
    }
    ImGui::EndChild();
}

void DebugGui::Space(float units) {
    Place();
    ImGui::Dummy(IsInRow() ? ImVec2(units, 0) : ImVec2(0, units));
}

void DebugGui::ScrollHere() { ImGui::SetScrollHereY(0); }

// --- Things

std::string DebugGui::Named(const std::string& text) {
    // The second "OK" of a run becomes "OK #2". The library and Press both know controls by these
    // names, so they stay the same only while equal texts are drawn in the same order.
    const int count = ++m_names[text];
    return count == 1 ? text : text + " #" + std::to_string(count);
}

// Works only for a control that the latest run has drawn. It takes effect in the next run, and a
// second call before that replaces the first.
bool DebugGui::Press(const std::string& control) {
    if (std::ranges::find(m_controls, control) == m_controls.end()) return false;
    m_pressed = control;
    return true;
}

// Must be called once for each control drawn, as this also lists it for Press. A press is used up
// by the control that takes it.
bool DebugGui::IsPressed(const std::string& control) {
    m_controls.push_back(control);
    if (m_pressed.empty() || m_pressed != control) return false;
    m_pressed.clear();
    return true;
}

// Bold is a second time beside itself: one set of letters is enough.
void DebugGui::Write(const std::string& text, Vec2 at, const Colour& colour) {
    ImDrawList& list = *ImGui::GetWindowDrawList();
    const float alpha = ImGui::GetStyle().Alpha;
    for (const Piece& piece : Split(text)) {
        ImVec4 ink = ToGui(piece.colour.value_or(colour));
        // Text added straight to the draw list ignores the style's alpha, so the fading of
        // disabled buttons is applied by hand.
        ink.w *= alpha;
        const ImU32 packed = ImGui::ColorConvertFloat4ToU32(ink);
        list.AddText({at.x, at.y}, packed, piece.text.c_str());
        if (piece.isBold) list.AddText({at.x + 0.7f, at.y}, packed, piece.text.c_str());
        at.x += ImGui::CalcTextSize(piece.text.c_str()).x;
    }
}

void DebugGui::Label(const std::string& text, float width) {
    constexpr float k_narrow = 300;  // a long text needs no more to stand beside others in several lines
    const float needed = std::max(width, WidthOf(text));
    // A text 900 wide, with no width given, asks the row for only 300 and may then wrap beside its
    // neighbours.
    Place(std::min(needed, std::max(width, k_narrow)));
    const std::string& plain = m_texts.emplace_back(Plain(text));
    const float down = IsInRow() ? ImGui::GetStyle().FramePadding.y : 0;  // to stand level with buttons
    // Only text without tags can wrap, because Write draws a single line.
    if (needed > ImGui::GetContentRegionAvail().x && plain == text) {
        if (down > 0) ImGui::AlignTextToFramePadding();
        ImGui::PushTextWrapPos();
        ImGui::TextUnformatted(text.c_str());
        return ImGui::PopTextWrapPos();
    }
    const ImVec2 at = ImGui::GetCursorScreenPos();
    // Write takes up no room in the layout, so the label's space is reserved here.
    ImGui::Dummy({needed, ImGui::GetTextLineHeight() + 2 * down});
    Write(text, {at.x, at.y + down}, k_plain);
}

bool DebugGui::Button(const std::string& text, const DebugButton& look) {
    const ImVec2 letters{WidthOf(text), ImGui::GetTextLineHeight()};
    const ImVec2 size{std::max(look.width, letters.x + 2 * k_padding), std::max(look.height, ImGui::GetFrameHeight())};
    Place(size.x);
    m_texts.push_back(Plain(text));
    ImGui::BeginDisabled(!look.isEnabled);
    const Colour& back = look.style.back;
    const auto lit = [&back](float light) { return ImVec4(back.r * light, back.g * light, back.b * light, back.a); };
    ImGui::PushStyleColor(ImGuiCol_Button, lit(1));
    ImGui::PushStyleColor(ImGuiCol_ButtonHovered, lit(1.25f));
    ImGui::PushStyleColor(ImGuiCol_ButtonActive, lit(0.7f));
    const std::string control = Named(Plain(text));
    const ImVec2 at = ImGui::GetCursorScreenPos();
    // All after "##" is hidden and serves as the id only; Write then draws the text with its tags,
    // centred on the button.
    bool isPressed = ImGui::Button(("##" + control).c_str(), size);
    ImGui::PopStyleColor(3);
    Write(text, {at.x + (size.x - letters.x) / 2, at.y + (size.y - letters.y) / 2}, look.style.text);
    ImGui::EndDisabled();
    // A disabled button isn't listed, so Press refuses it.
    if (look.isEnabled) isPressed |= IsPressed(control);
    return isPressed;
}

bool DebugGui::Toggle(const std::string& text, bool isOn) {
    Place(WidthOf(text) + ImGui::GetFrameHeight() + k_padding);
    m_texts.push_back(text);
    const std::string control = Named(text);
    ImGui::Checkbox((text + "##" + control).c_str(), &isOn);
    // The checkbox has already changed isOn if it was clicked; a press by name flips the result.
    return IsPressed(control) ? !isOn : isOn;
}

int DebugGui::Toolbar(const std::vector<std::string>& texts, int chosen) {
    constexpr Colour k_chosen{0.75f, 0.42f, 0.08f, 1}, k_other{0.2f, 0.26f, 0.38f, 1};
    // Stays the answer if nothing is pressed, so the caller can assign the result each frame.
    int pressed = chosen;
    for (int i = 0; i < static_cast<int>(texts.size()); ++i) {
        const DebugStyle style{.back = i == chosen ? k_chosen : k_other};
        if (Button(texts[static_cast<size_t>(i)], {.style = style})) pressed = i;
    }
    return pressed;
}

float DebugGui::Slider(const std::string& name, float value, float low, float high, float width) {
    Place(width);
    const std::string control = Named(name);
    ImGui::SetNextItemWidth(width);
    ImGui::SliderFloat(("##" + control).c_str(), &value, low, high, "");
    // A press by name jumps to the high end, or from there to the low one: with 0 to 1, 0.3 gives
    // 1 and 1 gives 0.
    return IsPressed(control) ? (value == high ? low : high) : value;
}

bool DebugGui::TextField(const std::string& name, std::string& text, float width) {
    Place(width);
    const std::string control = Named(name);
    m_texts.push_back(text);
    const std::string before = text;
    // The library writes into this memory and keeps a closing zero, so one frame can add up to 255
    // bytes. The text is cut back to its real length afterwards.
    text.resize(text.size() + 256);  // room to type
    ImGui::SetNextItemWidth(width);
    ImGui::InputText(("##" + control).c_str(), text.data(), text.size());
    text.resize(std::char_traits<char>::length(text.c_str()));
    return text != before;
}

void DebugGui::TextArea(const std::string& text) {
    m_texts.push_back(text);
    // The library wants memory it could write to, even for a read-only field. The size below
    // includes the closing zero.
    std::string copy = text;
    const float lines = static_cast<float>(std::ranges::count(text, '\n') + 2);
    ImGui::InputTextMultiline(("##" + Named("area")).c_str(), copy.data(), copy.size() + 1,
                              {ImGui::GetContentRegionAvail().x, lines * ImGui::GetTextLineHeight()},
                              ImGuiInputTextFlags_ReadOnly);
}

// In views of their own, which lie over those that were begun before.
bool DebugGui::ButtonAt(const Rect& place, const std::string& text, const DebugStyle& style) {
    ImGui::SetCursorScreenPos({place.x, place.y});
    ImGui::BeginChild(Named("place").c_str(), {place.width, place.height});
    const bool isPressed = Button(text, {.width = place.width, .height = place.height, .style = style});
    ImGui::EndChild();
    return isPressed;
}

// Only paints: it takes no room in the layout and no presses, and tags are shown as they are.
void DebugGui::LabelAt(const Rect& place, const std::string& text, float size, const DebugStyle& style) {
    m_texts.push_back(text);
    const auto ink = [](const Colour& colour) { return ImGui::ColorConvertFloat4ToU32(ToGui(colour)); };
    ImFont* font = ImGui::GetFont();
    const ImVec2 letters = font->CalcTextSizeA(size, std::numeric_limits<float>::max(), 0, text.c_str());
    const ImVec2 at{place.x + (place.width - letters.x) / 2, place.y + (place.height - letters.y) / 2};
    ImDrawList& list = *ImGui::GetWindowDrawList();
    list.AddRectFilled({place.x, place.y}, {place.x + place.width, place.y + place.height}, ink(style.back));
    list.AddText(font, size, at, ink(style.text), text.c_str());
}

bool DebugGui::HiddenButtonAt(const Rect& place, const std::string& name) {
    ImGui::SetCursorScreenPos({place.x, place.y});
    ImGui::BeginChild(Named("place").c_str(), {place.width, place.height});
    const std::string control = Named(name);
    const bool isPressed = ImGui::InvisibleButton(control.c_str(), {place.width, place.height});
    ImGui::EndChild();
    // IsPressed comes first: after a real click, the other order would skip it and leave the
    // control unlisted.
    return IsPressed(control) || isPressed;
}

void DebugGui::DrawOverlay(Pen& pen) {
    if (!m_isDrawn) return;
    ImGui::SetCurrentContext(m_context);
    const ImDrawData& picture = *ImGui::GetDrawData();
    const auto height = static_cast<float>(Gfx::ScreenHeight());
    std::vector<PenVertex> vertices;
    std::vector<uint16_t> indices;
    for (const ImDrawList* list : std::span(picture.CmdLists, static_cast<size_t>(picture.CmdListsCount))) {
        for (const ImDrawCmd& command : list->CmdBuffer) {
            const std::span used(list->IdxBuffer.Data + command.IdxOffset, command.ElemCount);
            if (used.empty()) continue;
            // Only the vertices this command uses are copied, and its indices are counted from the
            // first: 40 to 43 become 0 to 3.
            const auto [first, last] = std::ranges::minmax(used);
            vertices.clear();
            indices.clear();
            // A wider type than a 16-bit index, which would wrap round and never end the loop if
            // last were its largest value.
            for (unsigned i = first; i <= last; ++i) {
                const ImDrawVert& from = list->VtxBuffer[static_cast<int>(command.VtxOffset + i)];
                const ImU32 ink = from.col;
                vertices.push_back({.position = {from.pos.x * m_scale, height - from.pos.y * m_scale, 0},
                                    .uv = {from.uv.x, from.uv.y},
                                    .colour = {static_cast<uint8_t>(ink), static_cast<uint8_t>(ink >> 8),
                                               static_cast<uint8_t>(ink >> 16), static_cast<uint8_t>(ink >> 24)}});
            }
            for (const ImDrawIdx index : used) indices.push_back(static_cast<uint16_t>(index - first));

            const auto pixels = [this](float units) { return static_cast<int>(std::lround(units * m_scale)); };
            const ImVec4& clip = command.ClipRect;
            // The clip's lower edge becomes the bottom, counted upwards: with a height of 1080 and
            // a scale of 1.5, y from 100 to 300 gives a bottom of 630 and a height of 300. Edges
            // are rounded before they are subtracted, so neighbouring clips meet without a gap.
            const int bottom = static_cast<int>(height) - pixels(clip.w);
            pen.Triangles(vertices, indices,
                          {.texture = m_letters.get(),
                           .scissor = PixelRect{pixels(clip.x), bottom, pixels(clip.z) - pixels(clip.x),
                                                pixels(clip.w) - pixels(clip.y)}});
        }
    }
}
