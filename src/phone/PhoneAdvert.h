#pragma once

#include "engine/ui/UIImage.h"
#include "engine/ui/UIText.h"
#include "phone/PhoneWindow.h"

// An advert of the simulated networks: a line of phone/adverts/adverts.json. Its
// pictures and words are the part "filmSuperSour", the strip's "stripSuperSour".
struct AdvertFilm {
    std::string id, network;
    double revenue = 0;  // US dollars
    FIELDS(id, network, revenue)
};

// A film that fills the screen: a few scenes, then an end card, which stays. Its
// answer is "succeed" once that was reached, else "cancel".
//
// A film that pays may be left at any time, but asks once whether that is meant.
// One that came by itself can be left after its first scene.
class PhoneAdvert final : public PhoneWindow {
public:
    void Play(const AdvertFilm& film, bool pays);
    void Close(std::string outcome) override;
    void OnFrame() override;

    Ref<Object> m_stage;  // the film comes here
    Ref<UIText> m_rewardText, m_timeText, m_doneText;
    Ref<UIImage> m_countdownRing;
    Ref<Object> m_cross;     // on the key to leave
    Ref<Object> m_question;  // whether to stop
    FIELDS_AFTER(PhoneWindow, m_stage, m_rewardText, m_timeText, m_doneText, m_countdownRing, m_cross, m_question)
    METHODS(OnStop, OnGoOn)
    void OnStop();
    void OnGoOn();

private:
    double Length() const;  // s until the end card
    double Wait() const;    // s until it may be left without a loss
    void ShowScene();
    void ShowTime();

    std::vector<Ref<Object>> m_scenes;  // the last one is the end card
    bool m_pays = false;
    double m_seconds = 0;   // seen so far
    std::string m_pattern;  // of the time that is left
};

// A strip at the edge of the game, which goes on around it.
class PhoneBanner final : public PhoneWindow {
public:
    // Part of the screen, then pixels from there to the same part of the strip.
    void Place(Vec2 anchor, Vec2 offset, Vec2 size, Colour colour);
    void Show(const AdvertFilm& film);

    Ref<UIImage> m_strip;
    Ref<Object> m_stage;
    FIELDS_AFTER(PhoneWindow, m_strip, m_stage)
};
