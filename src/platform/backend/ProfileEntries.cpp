/*
 * Sorts the entries of a player's profile and compares two copies of it. Describe boils a save and
 * its preferences down to a mark and a history, Summarise sets the figures of both sides next to
 * each other, and KeepAnswers carries consent over from the copy that is given up. The functions
 * share no state; RemoveWhatIsNoMoney and KeepAnswers change the entries they are given.
 */
#include "platform/backend/ProfileEntries.h"

#include <algorithm>
#include <array>
#include <map>

#include "engine/base/Codes.h"
#include "engine/base/TextForms.h"
#include "platform/save/VorlaSaveManager.h"

namespace {

constexpr std::array k_money{"Premium", "Workshop", "Prestige", "LifetimeEarnings"};

bool IsMoney(const std::string& key) { return std::ranges::find(k_money, key) != k_money.end(); }

// What the player would miss: money, looks and the run on the card road. All else is in the save, or is no loss.
bool IsProgress(const std::string& key) {
    return IsMoney(key) || key.starts_with("OwnsCosmetic_") || key == "H2WState";
}

std::string AsLocalDate(double unixTime) { return FormatDate(DateTime::FromUnixSeconds(unixTime).ToLocal()); }

}  // namespace

ValueMap ProfileEntries::Of(const Prefs& preferences) {
    return ValueMap(std::vector<ValueMap::Entry>(preferences.begin(), preferences.end()));
}

bool ProfileEntries::IsPreference(const std::string& key) {
    // "version", "history", "timeStamp" and "deletions" are not in this list, and so count as
    // preferences.
    for (const char* own : {k_save, k_game, k_noted, "saveId"}) {
        if (key == own) return false;
    }
    return !key.starts_with("RESTAPIToken");
}

void ProfileEntries::RemoveWhatIsNoMoney(ValueMap& entries) {
    // Walks over a copy, since Remove changes the map itself. A "Premium" of -5 goes, and so does
    // one that is no number; 0 stays.
    for (const auto& [key, value] : ValueMap(entries)) {
        const bool isAmount = value.IsNumber() && value.AsDouble() >= 0;
        if ((IsMoney(key) || key.ends_with("Coins")) && !isAmount) entries.Remove(key);
    }
}

SaveCopy ProfileEntries::Describe(const std::string& save, const ValueMap& preferences) {
    SaveCopy copy = VorlaSaveManager::Describe(save);
    // Sorted by key, so that the same progress gives the same mark in whatever order the
    // preferences come.
    std::map<std::string, std::string> progress;
    for (const auto& [key, value] : preferences) {
        if (IsProgress(key)) progress[key] = value.AsText();
        if (key == k_history) copy.history = value.AsText();
    }
    std::string all = copy.mark;
    for (const auto& [key, value] : progress) all += "/" + key + "=" + value;
    constexpr size_t k_length = 12;  // of a mark; a hundred of them are kept
    copy.mark = ToHex(Md5(all)).substr(0, k_length);
    return copy;
}

ProfileEntries::ConflictData ProfileEntries::Summarise(const Prefs& local, const ValueMap& cloud) {
    const auto inCloud = [&](const char* key) {
        const Value* value = cloud.Find(key);
        return value ? value->AsInt() : 0;
    };
    const Value* time = cloud.Find(k_timeStamp);
    const auto cloudTime = time ? ParseDouble(time->AsText()) : std::nullopt;
    // The local side can fall back on the time of its last write; the cloud has no such time here,
    // and its date stays empty.
    const auto localTime = ParseDouble(local.GetString(k_timeStamp));
    return {.m_cloudPremium = inCloud("Premium"),
            .m_localPremium = local.GetInt("Premium"),
            .m_cloudLifetime = inCloud("LifetimeEarnings"),
            .m_localLifetime = local.GetInt("LifetimeEarnings"),
            .m_cloudCars = inCloud("NumCarsOwned"),
            .m_localCars = local.GetInt("NumCarsOwned"),
            .m_cloudTimeStamp = cloudTime ? AsLocalDate(*cloudTime) : "",
            .m_localTimeStamp = AsLocalDate(localTime.value_or(local.LastWriteAccessUTC().ToUnixSeconds()))};
}

void ProfileEntries::KeepAnswers(Prefs& kept, const ValueMap& givenUp) {
    constexpr const char *k_acceptedTerms = "TermsOfServiceAcceptanceKey", *k_parentsId = "KwsUserId",
                         *k_parentEmail = "KwsParentEmail", *k_parentsAnswer = "HasParentalPermission";
    const Value answers(givenUp);
    const int terms = answers[k_acceptedTerms].AsInt();
    // Only ever raised: a 3 replaces a kept 2, a 1 does not.
    if (terms > kept.GetInt(k_acceptedTerms)) kept.SetInt(k_acceptedTerms, terms);

    const bool isAllowed = answers[k_parentsAnswer].AsBool() && !kept.GetBool(k_parentsAnswer);
    const std::string parent = answers[k_parentsId].AsText();
    // Id and email move together, and only if the kept copy names no parent or lacks a permission
    // that the other one has. In the second case a kept id is overwritten, so that the permission
    // stands beside the parent it came with.
    if (parent.empty() || (!kept.GetString(k_parentsId).empty() && !isAllowed)) return;
    kept.SetString(k_parentsId, parent);
    kept.SetString(k_parentEmail, answers[k_parentEmail].AsText());
    if (isAllowed) kept.SetBool(k_parentsAnswer, true);
}
