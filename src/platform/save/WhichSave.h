#pragma once

#include <cstdint>
#include <optional>
#include <string>

// Which of two copies of the player's progress counts, the one here or the one in the cloud? Whoever
// has two asks this, at the start, in a running game and after a backup was restored.
//
// Each copy carries the marks of what it came from. A copy that the other one came from has nothing to
// add, however the two got where they are; the higher version wins then. Where both have something
// that the other never had, only the player can tell.
struct SaveCopy {
    uint32_t version = 0;
    std::string mark = {};     // of its progress: equal for as long as nothing is achieved or lost
    std::string history = {};  // the marks before, with blanks between them, the newest last
};

enum class SaveChoice { Same, Here, Cloud, Ask };

SaveChoice WhichSave(const std::optional<SaveCopy>& here, const std::optional<SaveCopy>& cloud);

std::string WithMark(std::string history, const std::string& mark);
