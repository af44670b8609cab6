#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "engine/scene/Resources.h"

class ResponseHelper;

ENUM(ReplayType, Social, Vorla, Best, Replay)  // ReplayManager::ReplayType

// A ghost with what is shown and compared of it without reading its bytes.
//
// Its file holds a magic number, then the fields in this order.
struct ReplayDescription {
    static constexpr int32_t k_version = 10002, k_versionWithoutTrack = 10001;

    int32_t m_distanceCovered = 0;  // m
    float m_timeTaken = 0;          // s; 99999 when it didn't finish
    std::string m_displayName;
    // A kind and an id: "FB:" a social account's, "GY:", "GP:", "AV:" an avatar's. Of a ghost that came with the game,
    // its index.
    std::string m_avatarInfo = "NONE";
    ReplayType m_replayType = ReplayType::Social;
    int32_t m_trackVersion = 0;  // of the stage, when the run was made
    std::string m_ghostData;     // see RaceData

    bool wasBeaten = false;  // by the player, in the last race against it

    void SetGhostData(std::string ghost);  // distance and time come from its head
    // A server's answer; the ghost itself comes later. False when it tells too little.
    bool ParseFromResponse(const ResponseHelper& response, ReplayType replayType);

    std::string Write() const;
    bool Deserialise(std::string_view bytes);  // of a replay file; false when it is none
    // Writes the file or reads it. What fails is logged; a record that could not be read is unfinished.
    bool Serialise(bool write, const std::string& fileName);
};

// Ghosts that come with the game, baked from real runs: assets/ghosts.
template <>
struct ResourceKind<ReplayDescription> {
    static constexpr std::string_view k_extensions = ".ghost";
    static std::shared_ptr<ReplayDescription> Load(const std::string& file);
};
