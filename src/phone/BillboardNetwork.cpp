/*
 * Hangs posters on boards in the game's world and reports what becomes of them. Each
 * BillboardPicture asks the shared service every frame whether it plays, takes the next fitting
 * poster of its channel and counts the time it is in view. The service keeps the list of posters
 * and each channel's turn, so boards of one channel share a sequence. Nothing is hung before Start
 * has been called and its operation has succeeded.
 */
#include "phone/BillboardNetwork.h"

#include <algorithm>
#include <map>

#include "engine/base/Files.h"
#include "engine/base/Guard.h"
#include "engine/base/Json.h"
#include "engine/device/HostInfo.h"
#include "engine/render/Camera.h"
#include "engine/scene/Resources.h"
#include "engine/scene/World.h"
#include "phone/Phone.h"

COMPONENT(BillboardPlayer)
COMPONENT(BillboardPicture)
COMPONENT(BillboardStatistics)

namespace {

const PhoneOperation k_startBillboards{"Billboards.Start", 0.2};
// Time in view after which a poster counts as seen.
constexpr double k_impressionSeconds = 1;

struct PosterRecord {
    std::string picture, channel;
    std::vector<std::string> environments;  // none: all
    double seconds = 0;
    FIELDS(picture, channel, environments, seconds)
};

class SimulatedBillboards final : public BillboardNetwork {
public:
    explicit SimulatedBillboards(Phone& phone) : m_phone(phone) {}

    void Listen(Callbacks callbacks) override { m_callbacks = std::move(callbacks); }
    void SetConsent(bool isGiven) override { m_phone.Log("Billboards", {{"consent", isGiven}}); }
    void Start(const Settings& settings) override {
        // Set at once, so IsRunning is true while the operation still runs; the boards wait for
        // m_isReady as well.
        m_isStarted = true;
        m_phone.Log("Billboards", {{"started", settings.appId}});
        m_phone.Begin(k_startBillboards, [this](const Outcome& outcome) {
            m_isReady = outcome.result == PhoneResult::Succeed;
            if (m_isReady && m_callbacks.ready) m_callbacks.ready();
            if (!m_isReady && m_callbacks.configurationError) m_callbacks.configurationError(outcome.code);
        });
    }
    bool IsRunning() const override { return m_isStarted; }
    void SetMenuMode(bool isOn) override { m_isMenuMode = isOn; }
    bool MenuMode() const override { return m_isMenuMode; }

    // --- For its boards
    bool Plays() const { return m_isStarted && m_isReady && !m_isMenuMode; }
    // Clears both flags, so the boards stand still until Start is called again.
    void Stop() { m_isStarted = m_isReady = false; }
    // The next one in turn, so that neighbours differ; null when the channel has none.
    const PosterRecord* Next(const BillboardPicture& board) {
        if (!board.m_allowsImages) return nullptr;
        const std::vector<PosterRecord>& posters = Posters();
        // Where this channel's search begins; a new channel starts at 0. Take A and C in the
        // channel and B in another: the first call gives A and sets 1, the second skips B, gives C
        // and sets (1 + 1 + 1) % 3 = 0, and the third gives A again. An empty list never enters
        // the loop, so the modulo is never by zero.
        size_t& next = m_next[board.m_channel];
        for (size_t i = 0; i < posters.size(); ++i) {
            const PosterRecord& poster = posters[(next + i) % posters.size()];
            if (poster.channel != board.m_channel || !Fits(poster, board.m_tags)) continue;
            next = (next + i + 1) % posters.size();
            return &poster;
        }
        return nullptr;
    }
    void Tell(std::function<void(const std::string&)> Callbacks::*what, const std::string& channel,
              const std::string& poster = {}) {
        // Whatever is not compared here is logged as "complete", so another callback told this way
        // needs a line of its own.
        const char* name = what == &Callbacks::impression        ? "impression"
                           : what == &Callbacks::channelEmpty    ? "empty"
                           : what == &Callbacks::playbackStarted ? "started"
                                                                 : "complete";
        m_phone.Log("Billboards", {{name, channel}, {"poster", poster}});
        if (m_callbacks.*what) (m_callbacks.*what)(channel);
    }

private:
    static bool Fits(const PosterRecord& poster, const std::string& tags) {
        return poster.environments.empty() || std::ranges::any_of(poster.environments, [&](const std::string& one) {
                   // The spaces on both sides make whole words match: "park" is found in "city
                   // park" but not in "carpark".
                   return (" " + tags + " ").find(" " + one + " ") != std::string::npos;
               });
    }
    const std::vector<PosterRecord>& Posters() {
        if (!m_posters.empty()) return m_posters;
        Guarded("the posters", nullptr, [&] {
            const std::string file = AssetFolder() + "/phone/billboards/billboards.json";
            ReadContentJson(TypeOf<std::vector<PosterRecord>>(), &m_posters, ReadFile(file).value_or("[]"), file);
        });
        return m_posters;
    }

    Phone& m_phone;
    Callbacks m_callbacks;
    bool m_isStarted = false, m_isReady = false, m_isMenuMode = false;
    std::vector<PosterRecord> m_posters;
    std::map<std::string, size_t> m_next;  // by channel
};

PHONE_SERVICE(BillboardNetwork, SimulatedBillboards)

SimulatedBillboards& TheBillboards() {
    // The cast holds because PHONE_SERVICE registers this very class for BillboardNetwork.
    return static_cast<SimulatedBillboards&>(World::Current().Service<Phone>().Get<BillboardNetwork>());
}

// A folder a language, "PT-BR" for "pt"; English for all others.
std::shared_ptr<Texture> PictureOf(const std::string& poster) {
    std::string own = TheHost().language;
    std::ranges::transform(own, own.begin(), [](unsigned char letter) { return std::toupper(letter); });
    if (own == "PT") own = "PT-BR";
    // For "de" the folder DE is tried, then EN. If neither has the picture the result is null, and
    // Hang leaves the board as it is.
    for (const std::string& language : {own, std::string("EN")}) {
        const std::string name = "languages/Assets/" + language + "/" + poster;
        if (!FindAssetFile(name, ".png").empty()) return LoadResource<Texture>(name);
    }
    return nullptr;
}

}  // namespace

// The service outlives this component, so it has to be told to stop.
void BillboardPlayer::OnDestroy() { TheBillboards().Stop(); }

void BillboardPicture::OnFrame() {
    SimulatedBillboards& network = TheBillboards();
    if (!network.Plays()) return;
    const double delta = GetWorld().Time().delta;
    if (m_poster.empty() || m_shown >= m_length) {
        // Counts only while the channel is empty. Once m_waited has reached the timeout the
        // condition fails, so the fallback is hung a single time.
        if (m_isEmpty && !m_fallbackMedia.empty() && m_waited < m_fallbackTimeout) {
            m_waited += delta;
            if (m_waited >= m_fallbackTimeout) Hang(m_fallbackMedia);
        }
        // An empty channel is not asked again, and a static board keeps its first poster for good.
        if (m_isEmpty || (m_isStatic && !m_poster.empty())) return;
        if (!m_poster.empty()) network.Tell(&BillboardNetwork::Callbacks::playbackComplete, m_channel, m_poster);
        const PosterRecord* poster = network.Next(*this);
        m_isEmpty = !poster;
        if (!poster) return network.Tell(&BillboardNetwork::Callbacks::channelEmpty, m_channel);
        m_poster = poster->picture;
        m_length = poster->seconds;
        // Both clocks and the mark start afresh with each poster, so one that returns later can
        // count as another impression.
        m_shown = m_seen = 0;
        m_isCounted = false;
        Hang(m_poster);
        network.Tell(&BillboardNetwork::Callbacks::playbackStarted, m_channel, m_poster);
    }
    const Camera* camera = Camera::Main();
    // Also stops the poster's running time: one of 10 s that was in view for 4 still has 6 to go
    // when the camera returns.
    if (!camera || !camera->Sees(GetObject().Position())) return;  // what nobody sees waits
    m_shown += delta;
    m_seen += delta;
    // The second need not be in one piece, as m_seen adds up separate glances. The mark keeps it
    // to one impression per hanging.
    if (m_isCounted || m_seen < k_impressionSeconds) return;
    m_isCounted = true;
    ++m_impressions;
    network.Tell(&BillboardNetwork::Callbacks::impression, m_channel, m_poster);
}

void BillboardPicture::Hang(const std::string& picture) {
    auto* face = Find<SpriteRenderer>();
    std::shared_ptr<Texture> texture = PictureOf(picture);
    // Without a renderer or a texture the former picture stays.
    if (!face || !texture) return;
    const float width = face->m_sprite ? face->m_sprite->Size().x : 1;  // metres; the board stays as large as it is
    face->m_sprite = Sprite::Whole(std::move(texture));
    // Chosen so that the new picture is as wide as the old: on a board 2 wide, a picture of 1024
    // pixels gets 1024 / 2 = 512 pixels per unit. Its height follows from its own proportions.
    face->m_sprite->m_pixelsPerUnit = face->m_sprite->m_area.Size().x / width;
}

void BillboardStatistics::OnFrame() {
    const auto* board = Find<BillboardPicture>();
    if (!board) return;
    // Made in the first frame that finds a board; after that only the text is renewed.
    if (!m_text) {
        Object& line = Object::Create("Statistics", {.parent = &GetObject()});
        line.SetLocalPosition({0, -0.32f, -0.02f});  // the board is 1 wide
        m_text = &line.Add<TextRenderer>();
        m_text->m_size = 0.07f;
    }
    m_text->m_text = board->m_channel + ": " + board->Poster() + ", seen " + std::to_string(board->Impressions());
}

void BillboardStatistics::OnDisable() {
    // The line is an object of its own below the board, so it would stay visible if only this
    // component were switched off.
    if (m_text) Destroy(&m_text->GetObject());
}
