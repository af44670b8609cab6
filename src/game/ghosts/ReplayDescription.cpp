/*
 * Turns a ghost, with its result and its driver's name, into the bytes of a replay file and back,
 * and fills such a record from a server's answer. Write and Deserialise must keep the same order
 * of fields, since the bytes carry no field names. Deserialise copies the ghost's bytes without
 * looking into them, so whoever needs a run that can be played checks it with RaceData::Read, as
 * Load does.
 */
#include "game/ghosts/ReplayDescription.h"

#include <algorithm>
#include <cmath>

#include "engine/base/Bytes.h"
#include "engine/base/Files.h"
#include "foundation/ResponseHelper.h"
#include "game/ghosts/RaceData.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "platform/logging/VorlaLoggingController.h"

void ReplayDescription::SetGhostData(std::string ghost) {
    m_ghostData = std::move(ghost);
    // An unreadable ghost is stored all the same, but distance and time then stay as they were.
    if (const auto head = RaceData::Read(m_ghostData, false)) {
        m_distanceCovered = head->m_distance;
        m_timeTaken = head->m_time;
    }
}

bool ReplayDescription::ParseFromResponse(const ResponseHelper& response, ReplayType replayType) {
    const bool hasGhost = response.ContainsKey("ghostData") || response.ContainsKey("downloadUrl");
    if (!response.ContainsKey("distanceCovered") || !response.ContainsKey("timeTaken") || !hasGhost) return false;

    m_distanceCovered = response.GetInt("distanceCovered", 0);
    m_timeTaken = response.GetFloat("timeTaken", 0);
    m_replayType = replayType;
    if (!response.ContainsKey("displayName")) {
        m_displayName = Game::Localise("MP_ANONYMOUS");
        return true;
    }
    m_displayName = Player::GetFriendAlias(response.GetString("displayName", {}));
    // The first key found wins: an answer with fbid 42 and an avatarId gives "FB:42".
    for (const auto& [key, kind] : {std::pair("fbid", "FB:"), {"gyid", "GY:"}, {"gpid", "GP:"}, {"avatarId", "AV:"}}) {
        if (!response.ContainsKey(key)) continue;
        m_avatarInfo = kind + response.GetString(key, {});
        break;
    }
    return true;
}

std::string ReplayDescription::Write() const {
    ByteWriter out;
    out.I32(k_version);
    out.I32(m_distanceCovered);
    out.Float(m_timeTaken);
    out.Text(m_displayName);
    out.Text(m_avatarInfo);
    out.I32(static_cast<int32_t>(m_replayType));
    out.I32(m_trackVersion);
    out.I32(static_cast<int32_t>(m_ghostData.size()));
    out.Raw(m_ghostData);
    return out.Take();
}

bool ReplayDescription::Deserialise(std::string_view bytes) try {
    ByteReader in(bytes);
    const int32_t magic = in.I32();
    if (magic != k_version && magic != k_versionWithoutTrack) return false;
    m_distanceCovered = in.I32();
    m_timeTaken = in.Float();
    m_displayName = in.Text();
    m_avatarInfo = in.Text();
    m_replayType = static_cast<ReplayType>(in.I32());
    // The older layout goes straight from the replay type to the ghost's length, so reading a
    // version there would shift the rest.
    m_trackVersion = magic == k_version ? in.I32() : 0;
    const int32_t length = in.I32();
    // A negative length would become a huge size_t in the cast below. A time that is NaN would
    // fail every ordering comparison with other results.
    if (length < 0 || std::isnan(m_timeTaken)) return false;
    m_ghostData = in.Raw(std::min(static_cast<size_t>(length), in.Left()));  // a cut ghost fails when it is read
    return true;
} catch (const BytesError&) {
    VorlaLoggingController::LogError("Unexpected end of stream encountered reading replay file");
    return false;
}

bool ReplayDescription::Serialise(bool write, const std::string& fileName) {
    if (write) {
        // The bytes are made now and the lambda owns them, so this record may change or go away
        // before the file is written.
        WriteLater(fileName, [fileName, bytes = Write()] { WriteFile(fileName, bytes); });
        return true;
    }
    const auto bytes = ReadFile(fileName);
    return bytes && Deserialise(*bytes);
}

std::shared_ptr<ReplayDescription> ResourceKind<ReplayDescription>::Load(const std::string& file) {
    auto replay = std::make_shared<ReplayDescription>();
    if (!replay->Deserialise(ReadText(file))) throw std::runtime_error("it is no replay");
    // Deserialise lets a shortened ghost through, so the samples are read here as well.
    if (!RaceData::Read(replay->m_ghostData, true)) throw std::runtime_error("its ghost can't be read");
    return replay;
}
