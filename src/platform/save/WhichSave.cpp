/*
 * Compares two copies by their marks: one whose mark the other carries, as its own or in its
 * history, is behind, and versions decide only when this holds both ways.
 */
#include "platform/save/WhichSave.h"

namespace {

constexpr size_t k_longestHistory = 1500;  // letters: a hundred marks, or some fifty races

bool Has(const std::string& history, const std::string& mark) {
    // Blanks on both sides make whole marks match: "ab" isn't found in "abc".
    return (" " + history + " ").find(" " + mark + " ") != std::string::npos;
}

bool CameFrom(const SaveCopy& copy, const SaveCopy& other) {
    return copy.mark == other.mark || Has(copy.history, other.mark);
}

}  // namespace

SaveChoice WhichSave(const std::optional<SaveCopy>& here, const std::optional<SaveCopy>& cloud) {
    if (!here || !cloud) return here ? SaveChoice::Here : cloud ? SaveChoice::Cloud : SaveChoice::Same;
    const bool isAllThere = CameFrom(*cloud, *here), isAllHere = CameFrom(*here, *cloud);
    if (!isAllThere && !isAllHere) return SaveChoice::Ask;
    if (isAllThere != isAllHere) return isAllThere ? SaveChoice::Cloud : SaveChoice::Here;
    if (here->version == cloud->version) return SaveChoice::Same;
    return here->version > cloud->version ? SaveChoice::Here : SaveChoice::Cloud;
}

std::string WithMark(std::string history, const std::string& mark) {
    if (mark.empty() || Has(history, mark)) return history;
    history += (history.empty() ? "" : " ") + mark;
    // The oldest marks go, up to and including a blank, so that no half mark is left in front.
    if (history.size() > k_longestHistory) history.erase(0, history.find(' ', history.size() - k_longestHistory) + 1);
    return history;
}
