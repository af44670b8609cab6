/*
 * Runs an advert's film by one clock, m_seconds: OnFrame moves it on, and ShowScene, ShowTime and
 * Close each work out their part from it, so nothing else has to be kept in step. Play comes
 * first, since it fills m_scenes and m_pattern. A banner has no clock; it is only placed and
 * filled.
 */
#include "phone/PhoneAdvert.h"

#include <algorithm>
#include <cmath>

#include "engine/base/TextForms.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/EventSystem.h"
#include "engine/ui/RectTransform.h"
#include "engine/ui/ScreenFile.h"

COMPONENT(PhoneAdvert)
COMPONENT(PhoneBanner)

namespace {

constexpr double k_sceneSeconds = 4;
constexpr float k_growth = 0.06f;  // of a picture while it is seen

Object* MakePart(const std::string& name, Object& parent) {
    const Object* part = FindPart(name);
    return part ? &Clone(*part, {.parent = &parent}) : nullptr;
}

}  // namespace

// --- Films

void PhoneAdvert::Play(const AdvertFilm& film, bool pays) {
    m_pays = pays;
    UIText& time = pays ? *m_rewardText : *m_timeText;
    // Must be read before ShowTime writes over it. A second Play would take a filled-in text for
    // the pattern.
    m_pattern = time.GetText();
    time.GetObject().SetActive(true);
    if (const Object* made = MakePart("film" + film.id, *m_stage)) {
        for (Object* scene : made->Children()) m_scenes.push_back(scene);
        if (auto* hands = GetObject().Find<EventSystem>()) hands->SetMainKey(made->FindInTree("backButton"));
    }
    ShowScene();
    ShowTime();
}

double PhoneAdvert::Length() const {
    // Four scenes give 4 * 3 = 12 s; the end card adds none. The check for empty keeps size() - 1
    // from wrapping round.
    return m_scenes.empty() ? 0 : k_sceneSeconds * static_cast<double>(m_scenes.size() - 1);
}
double PhoneAdvert::Wait() const { return m_pays ? Length() : std::min(k_sceneSeconds, Length()); }

void PhoneAdvert::OnFrame() {
    PhoneWindow::OnFrame();
    if (IsGone()) return;  // that was its last frame
    // The clock stands still while the question is open, so the film can't run out behind it.
    if (m_scenes.empty() || m_question->IsActive()) return;
    m_seconds += GetWorld().Time().realDelta;
    ShowScene();
    ShowTime();
}

void PhoneAdvert::ShowScene() {
    const double scene = m_seconds / k_sceneSeconds;
    for (size_t i = 0; i < m_scenes.size(); ++i) {
        const bool isLast = i + 1 == m_scenes.size();
        const auto first = static_cast<double>(i);
        // At 6 s scene is 1.5, so the second one shows, its picture at 1 + 0.06 * 0.5 = 1.03.
        const bool isShown = scene >= first && (isLast || scene < first + 1);
        m_scenes[i]->SetActive(isShown);
        if (!isShown || isLast) continue;
        if (Object* picture = m_scenes[i]->FindInTree("picture"))
            picture->SetLocalScale(Vec3(1 + k_growth * static_cast<float>(scene - first)));
    }
}

void PhoneAdvert::ShowTime() {
    const double wait = Wait();
    const bool isOver = m_seconds >= wait;
    m_countdownRing->SetFillAmount(wait > 0 ? static_cast<float>(m_seconds / wait) : 1);
    m_cross->SetActive(m_pays || isOver);
    m_doneText->GetObject().SetActive(m_pays && isOver);
    UIText& time = m_pays ? *m_rewardText : *m_timeText;
    time.GetObject().SetActive(!isOver);
    // Rounded up, it counts down to 1 and never shows 0: 7.8 s left read as 8.
    if (!isOver) time.SetText(FormatText(m_pattern, {static_cast<int32_t>(std::ceil(wait - m_seconds))}));
}

// Where no film was found, Length and Wait are 0 and the given outcome stands. A film that came by
// itself ignores the call until Wait is over.
void PhoneAdvert::Close(std::string outcome) {
    if (!m_scenes.empty() && m_seconds >= Length()) return PhoneWindow::Close("succeed");
    if (m_seconds >= Wait()) return PhoneWindow::Close(std::move(outcome));
    if (m_pays) m_question->SetActive(!m_question->IsActive());  // back from it leads on
}

// Goes past the own Close, which would only switch the question again.
void PhoneAdvert::OnStop() { PhoneWindow::Close("cancel"); }
void PhoneAdvert::OnGoOn() { m_question->SetActive(false); }

// --- Banners

void PhoneBanner::Place(Vec2 anchor, Vec2 offset, Vec2 size, Colour colour) {
    // Pixels become canvas units: at a scale of 2, 640 px are 320.
    const float scale = GetObject().Find<Canvas>()->Scale();
    RectTransform& rect = m_strip->GetRectTransform();
    rect.SetAnchors(anchor, anchor);
    rect.SetPivot(anchor);
    rect.SetSizeDelta(size / scale);
    rect.SetAnchoredPosition(offset / scale);
    m_strip->SetColour(colour);
}

void PhoneBanner::Show(const AdvertFilm& film) {
    for (Object* old : std::vector<Object*>(m_stage->Children())) Destroy(old);
    MakePart("strip" + film.id, *m_stage);
}
