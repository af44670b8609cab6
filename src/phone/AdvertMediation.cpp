/*
 * Plays the part of an advert service for the game: loads, shows and banners become operations and
 * timers of the Phone, and their outcomes come back through the callbacks of each kind. A unit
 * must pass through Load and reach Ready before Show plays a film for it, and that showing uses
 * the readiness up. Banners skip this path: CreateBanner notes a place, ShowBanner opens the strip
 * there, and FillBanner renews itself by a timer. Films come from one list, and one counter walks
 * through it for banners and full screens alike.
 */
#include "phone/AdvertMediation.h"

#include <algorithm>
#include <array>
#include <map>

#include "engine/base/Files.h"
#include "engine/base/Guard.h"
#include "engine/base/Json.h"
#include "engine/device/Device.h"
#include "engine/scene/Resources.h"
#include "phone/PhoneAdvert.h"

namespace {

using Kind = AdvertMediation::Kind;
using Advert = AdvertMediation::Advert;

const PhoneOperation k_startAdverts{"AdvertMediation.Start", 0.2};
// By kind; banners fill themselves. Failures have the codes of k_errors.
const std::array<PhoneOperation, 2> k_load{PhoneOperation{"AdvertMediation.LoadRewarded", 1},
                                           PhoneOperation{"AdvertMediation.LoadInterstitial", 1}};
// Here as in k_load the index is the value of Kind, so the entries must keep the order Rewarded,
// Interstitial.
const std::array<PhoneOperation, 2> k_showAdvert{PhoneOperation{"AdvertMediation.ShowRewarded", 5},
                                                 PhoneOperation{"AdvertMediation.ShowInterstitial", 5}};

constexpr double k_patience = 10;       // s that a network gets for its answer
constexpr double k_bannerSeconds = 30;  // until the next one takes its place
constexpr int k_rewardAmount = 1;

// ErrorOf falls back on "Unspecified", so that row must stay. The std::less<> lets it search with
// a string_view without building a string.
const std::map<std::string, std::pair<int, const char*>, std::less<>> k_errors = {
    {"Unspecified", {-1, "The network failed."}},      {"NoFill", {204, "No network has an advert now."}},
    {"NoNetwork", {-1009, "There is no connection."}}, {"Timeout", {-1001, "The network gave no answer."}},
    {"NotReady", {-24, "No advert was loaded."}},      {"DisplayFailed", {-4205, "The advert could not be shown."}}};

// An unknown name gives the whole fallback row: for "Oops" the game gets code -1 and the name
// "Unspecified", not "Oops".
AdvertMediation::Error ErrorOf(std::string_view name) {
    auto error = k_errors.find(name);
    if (error == k_errors.end()) error = k_errors.find("Unspecified");
    return {error->second.first, error->first, error->second.second};
}

class SimulatedAdvertMediation final : public AdvertMediation {
public:
    explicit SimulatedAdvertMediation(Phone& phone) : m_phone(phone) {}

    void SetKey(const std::string& key) override { m_hasKey = !key.empty(); }
    // The caller hears of success alone: without a key the operation never begins, and a failed
    // outcome brings no callback.
    void Start(std::function<void()> onStarted) override {
        m_phone.Log("AdvertMediation", {{"started", true}});
        if (!m_hasKey) return LogError("The advert service was started without a key");
        m_phone.Begin(k_startAdverts, [onStarted = std::move(onStarted)](const Outcome& outcome) {
            if (outcome.result == PhoneResult::Succeed) onStarted();
        });
    }
    void Listen(Kind kind, Callbacks callbacks) override { m_callbacks[kind] = std::move(callbacks); }

    // --- Loading
    void Load(Kind kind, const std::string& unit) override {
        // The lookup enters an unknown unit as None. A second Load during a running one is dropped
        // and gets no callback of its own. A unit that was Ready goes back to Loading, so IsReady
        // is false until the new answer.
        State& state = m_units[unit];
        if (state == State::Loading) return;
        state = State::Loading;
        // Being offline and the operation's own outcome both report through `end`, so OnLoaded is
        // the one place where a load is settled.
        const auto end = WithTimeout<Outcome>(m_phone, k_patience, {.result = PhoneResult::Fail, .code = "Timeout"},
                                              [=, this](const Outcome& outcome) { OnLoaded(kind, unit, outcome); });
        if (!m_phone.GetWorld().Service<Device>().IsOnline())
            return m_phone.After(0.1, [end] { end({.result = PhoneResult::Fail, .code = "NoNetwork"}); });
        m_phone.Begin(k_load[static_cast<size_t>(kind)], end);
    }
    bool IsReady(const std::string& unit) const override {
        const auto state = m_units.find(unit);
        return state != m_units.end() && state->second == State::Ready;
    }

    // --- Showing
    void Show(Kind kind, const std::string& unit, const std::string& placement) override {
        if (kind == Kind::Banner) return ShowBanner(unit);
        const std::vector<AdvertFilm>& films = Films();
        // Picked ahead of the readiness check because a failure report names the film's network,
        // too. With 3 films the counts 0, 1, 2, 3 give films 0, 1, 2, 0; the test for an empty
        // list keeps the modulo from dividing by zero.
        const AdvertFilm film = films.empty() ? AdvertFilm() : films[m_shown++ % films.size()];
        const Advert advert{unit, placement, film.network, film.network + " " + placement, film.id, film.revenue};
        if (!IsReady(unit)) return m_phone.After(0, [=, this] { OnFailed(kind, advert, "NotReady"); });
        // Cleared before the outcome is known, so after a display that fails the unit needs a new
        // Load as well.
        m_units[unit] = State::None;

        // Whoever watches may take his time, so patience ends where the film begins.
        enum class Step { Asked, Playing, Over };
        // Shared by the lambdas below, which outlive this call. It goes from Asked through Playing
        // to Over, or straight from Asked to Over when no film began.
        auto step = std::make_shared<Step>(Step::Asked);
        PhoneQuestion question{.window = "PhoneAdvert"};
        question.prepare = [=, this](PhoneWindow& window) {
            *step = Step::Playing;
            m_phone.GetWorld().Pause(true);  // the game is in the background meanwhile
            static_cast<PhoneAdvert&>(window).Play(film, kind == Kind::Rewarded);
        };
        const auto end = [=, this](const Outcome& outcome) {
            // The exchange lets the first ending win: if the timer has ended the show after 10 s,
            // an outcome that comes later finds Over and is dropped. The world is resumed only
            // when `prepare` has paused it.
            const Step before = std::exchange(*step, Step::Over);
            if (before == Step::Over) return;  // too late
            if (before == Step::Playing) m_phone.GetWorld().Pause(false);
            OnShown(kind, advert, outcome);
        };
        m_phone.After(k_patience, [=] {
            if (*step == Step::Asked) end({.result = PhoneResult::Fail, .code = "Timeout"});
        });
        m_phone.Begin(k_showAdvert[static_cast<size_t>(kind)], std::move(question), end);
    }

    // --- The banner
    void CreateBanner(const std::string& unit, Position position) override {
        // Has to come before the assignment, since it clears m_banner as well. There is one banner
        // at a time, whatever its unit.
        DestroyBanner(unit);
        // Column and row become fractions of the screen, with y counted from the bottom. Position
        // 0 gives (0, 2) * 0.5 = (0, 1), the upper left; position 5 gives (2, 1) * 0.5 = (1, 0.5),
        // the middle of the right edge.
        m_banner = {.anchor = Vec2(static_cast<float>(position % 3), static_cast<float>(2 - position / 3)) * 0.5f};
    }
    void CreateBanner(const std::string& unit, Vec2 dpFromUpperLeft) override {
        DestroyBanner(unit);
        // The anchor is the upper left corner and y grows upwards, hence the minus. At a density
        // of 2, (10, 20) dp becomes (20, -40) pixels from there.
        m_banner = {.anchor = {0, 1}, .place = Vec2(dpFromUpperLeft.x, -dpFromUpperLeft.y) * ScreenDensity()};
    }
    // Read when ShowBanner places a newly opened strip.
    void SetBannerColour(const std::string&, Colour colour) override { m_bannerColour = colour; }
    void HideBanner(const std::string&) override {
        if (PhoneBanner* strip = m_strip.Get()) strip->GetObject().SetActive(false);
    }
    void DestroyBanner(const std::string&) override {
        if (PhoneBanner* strip = m_strip.Get()) Destroy(&strip->GetObject());
        m_strip = nullptr;
        // Without a place ShowBanner does nothing, until CreateBanner sets one again.
        m_banner.reset();
    }

    // --- What it is told
    void SetParameter(const std::string& name, const std::string& value) override { Tell(name, value); }
    void SetUserId(const std::string& id) override { Tell("userId", id); }
    void SetUserConsent(bool isGiven) override {
        m_hasConsent = isGiven;
        Tell("userConsent", isGiven);
    }
    bool HasUserConsent() const override { return m_hasConsent; }
    void SetDoNotSell(bool isOn) override { Tell("doNotSell", isOn); }

    // --- The phone
    float ScreenDensity() const override { return TheHost().dpi / 160; }
    bool IsTablet() const override {
        constexpr float k_tablet = 600;  // dp of its shorter side
        const HostInfo& host = TheHost();
        // A screen of 1200 x 1920 at 320 dpi has a shorter side of 1200 / 2 = 600 dp and just
        // counts as a tablet.
        return static_cast<float>(std::min(host.screenWidth, host.screenHeight)) / ScreenDensity() >= k_tablet;
    }
    std::string CountryCode() const override { return TheHost().country; }

private:
    enum class State { None, Loading, Ready };
    struct Banner {
        Vec2 anchor{0}, place{0};  // part of the screen, pixels from there
    };

    // The exchange stores the new value and yields the old one, so telling the same value twice in
    // a row writes no second record.
    void Tell(const std::string& what, const Value& value) {
        if (std::exchange(m_told[what], value) != value) m_phone.Log("AdvertMediation", {{what, value}});
    }

    void OnLoaded(Kind kind, const std::string& unit, const Outcome& outcome) {
        const bool isLoaded = outcome.result == PhoneResult::Succeed;
        // Set before the callbacks, so that a hearer of `loaded` which asks IsReady or calls Show
        // finds the unit Ready.
        m_units[unit] = isLoaded ? State::Ready : State::None;
        const Callbacks& hearer = m_callbacks[kind];
        Call(kind, [&] {
            if (isLoaded && hearer.loaded) hearer.loaded();
            if (!isLoaded && hearer.loadFailed) hearer.loadFailed(ErrorOf(outcome.code));
        });
    }

    void OnShown(Kind kind, const Advert& advert, const Outcome& outcome) {
        if (outcome.result == PhoneResult::Fail) return OnFailed(kind, advert, outcome.code);
        // A rewarded film that was cancelled still counts as shown: it brings revenue and
        // `hidden`, but no reward. Only Fail goes to OnFailed.
        const bool isPaid = kind == Kind::Rewarded && outcome.result == PhoneResult::Succeed;
        m_phone.Log("AdvertMediation",
                    {{"shown", EnumName(kind)}, {"placement", advert.placement}, {"watched", isPaid}});
        const Callbacks& hearer = m_callbacks[kind];
        // The lambda holds references to locals, so this code relies on OnOtherThread returning
        // only after the call is done. The same goes for what Call passes on.
        if (hearer.revenuePaid) Phone::OnOtherThread([&] { hearer.revenuePaid(advert); });
        if (isPaid && hearer.rewarded) hearer.rewarded(advert, k_rewardAmount);
        if (hearer.hidden) Call(kind, hearer.hidden);
    }

    void OnFailed(Kind kind, const Advert& advert, const std::string& code) {
        m_phone.Log("AdvertMediation", {{"failed", code}, {"placement", advert.placement}});
        const Callbacks& hearer = m_callbacks[kind];
        if (hearer.displayFailed) Call(kind, [&] { hearer.displayFailed(ErrorOf(code), advert); });
    }

    // Interstitials are told on the other thread, rewarded films and banners directly on the
    // caller's.
    static void Call(Kind kind, const std::function<void()>& tell) {
        if (kind == Kind::Interstitial)
            Phone::OnOtherThread(tell);
        else
            tell();
    }

    const std::vector<AdvertFilm>& Films() {
        // Read at first use and kept. While the list is empty each call tries again, and a file
        // that cannot be read counts as an empty list.
        if (!m_films.empty()) return m_films;
        Guarded("the adverts", nullptr, [&] {
            const std::string file = AssetFolder() + "/phone/adverts/adverts.json";
            ReadContentJson(TypeOf<std::vector<AdvertFilm>>(), &m_films, ReadFile(file).value_or("[]"), file);
        });
        return m_films;
    }

    void ShowBanner(const std::string& unit) {
        if (!m_banner) return;
        // A strip that HideBanner switched off still exists and is just switched on again; its
        // timer chain goes on, so FillBanner must not be called a second time.
        if (PhoneBanner* strip = m_strip.Get()) {
            strip->GetObject().SetActive(true);
            return;
        }
        m_strip = static_cast<PhoneBanner*>(PhoneWindow::Open({.window = "PhoneBanner"}, {}));
        if (!m_strip) return;
        // The size is turned from dp into pixels: at a density of 2 the strip measures 640 x 100.
        m_strip->Place(m_banner->anchor, m_banner->place, Vec2(320, 50) * ScreenDensity(), m_bannerColour);
        FillBanner(unit);
    }

    void FillBanner(const std::string& unit) {
        const PhoneBanner* strip = m_strip.Get();
        // Ends the chain, since the timer that would renew the banner is set further down.
        if (!strip || Films().empty()) return;
        const AdvertFilm& film = Films()[m_shown++ % Films().size()];
        m_strip->Show(film);
        const Callbacks& hearer = m_callbacks[Kind::Banner];
        if (hearer.loaded) hearer.loaded();
        // One banner earns a hundredth of what the film's record says: a revenue of 0.5 there is
        // told as 0.005.
        const Advert advert{unit, "", film.network, film.network, film.id, film.revenue / 100};
        if (hearer.revenuePaid) Phone::OnOtherThread([&] { hearer.revenuePaid(advert); });
        // Remembers which strip it was set for. If that one was destroyed or replaced within the
        // 30 s the chain ends here, so a new strip has just its own timer. `shown` is tested first
        // because two empty references would also be equal.
        m_phone.After(k_bannerSeconds, [=, this, shown = m_strip] {
            if (shown && shown.Get() == m_strip.Get()) FillBanner(unit);
        });
    }

    Phone& m_phone;
    bool m_hasKey = false, m_hasConsent = false;
    std::map<std::string, Value> m_told;
    std::map<Kind, Callbacks> m_callbacks;
    // By unit; one that is not in the map counts as not ready.
    std::map<std::string, State> m_units;
    std::vector<AdvertFilm> m_films;
    size_t m_shown = 0;
    // Set from CreateBanner to DestroyBanner, whether or not a strip is open.
    std::optional<Banner> m_banner;
    Colour m_bannerColour{0, 0, 0, 1};
    Ref<PhoneBanner> m_strip;
};

PHONE_SERVICE(AdvertMediation, SimulatedAdvertMediation)

class SimulatedSocialAdverts final : public SocialAdverts {
public:
    explicit SimulatedSocialAdverts(Phone& phone) : m_phone(phone) {}
    void SetDataProcessingOptions(const std::vector<std::string>& options) override {
        // The list starts out empty, so a first call with an empty list is no change and writes
        // nothing.
        if (std::exchange(m_options, options) != options)
            m_phone.Log("SocialAdverts", {{"dataProcessingOptions", ToValue(options)}});
    }

private:
    Phone& m_phone;
    std::vector<std::string> m_options;
};

PHONE_SERVICE(SocialAdverts, SimulatedSocialAdverts)

}  // namespace
