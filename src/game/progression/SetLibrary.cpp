/*
 * Turns data/stages.json into child objects with a StageInfo each, grouped in m_sets, and answers
 * questions about them. OnWake reads the file and fills m_stages, the flat list in play order that
 * most lookups walk. Init later puts the first stage of the save's cohort in place, rebuilds that
 * list and numbers the stages. Both m_sets and m_stages refer to the same stages, so a swap in the
 * first must be carried over to the second, as Init and Reset do. Lookups by name or id fall back
 * to the front of m_stages, which therefore must not be empty.
 */
#include "game/progression/SetLibrary.h"

#include <algorithm>

#include "engine/base/Json.h"
#include "engine/base/TextForms.h"
#include "engine/scene/Resources.h"
#include "foundation/EventCodes.h"
#include "foundation/EventRouter.h"
#include "foundation/ResponseHelper.h"
#include "game/ghosts/Leaderboard.h"
#include "game/shell/Game.h"
#include "game/shell/Save.h"
#include "game/track/Level.h"
#include "game/vehicle/Truck.h"
#include "platform/backend/LoginManager.h"
#include "platform/core/VorlaCore.h"
#include "platform/logging/VorlaLoggingController.h"
#include "ui/framework/ScreenNames.h"
#include "ui/framework/VorlaScreenManager.h"

COMPONENT(SetLibrary)
COMPONENT(StageGroup)

namespace {

// Compares addresses, not names or ids. The stage at index 3 gives the one at 2, and the first
// stage gives itself. The list must not be empty, for a stage that isn't in it gives the front.
StageInfo* PreviousIn(const std::vector<Ref<StageInfo>>& stages, const StageInfo& stage) {
    for (size_t i = 0; i < stages.size(); ++i) {
        if (stages[i].Get() == &stage) return stages[i ? i - 1 : 0].Get();
    }
    VorlaLoggingController::LogError("No Previous Stage: returning first stage instead");
    return stages.front().Get();
}

}  // namespace

std::string SetLibrary::Set::LocalisedName() const { return VorlaCore::Localise(m_name); }

StageInfo* SetLibrary::Set::GetPreviousStage(const StageInfo& stage) const { return PreviousIn(m_stages, stage); }

// --- Reading

namespace {

template <class T>
void Read(T& target, const Value& record) {
    // Checked before anything is filled in, so that a misspelt key is an error instead of a
    // default that silently stays.
    RefuseUnknownKeys(TypeOf<T>(), record);
    FromValue(target, record);
}

// Rewrites the parts of a record that don't have the form of StageInfo's fields, then reads it.
// All rewriting must come before Read, and the other stages' objects must exist by then.
void ReadStage(StageInfo& stage, Value record) {
    ValueMap& fields = *record.Map();
    // Has to go before Read, which refuses keys that StageInfo doesn't have.
    fields.Remove("design");  // for people, and for art/progression/simulate.py
    const Value criteria = std::exchange(fields["unlockCriteria"], {});
    ValueList resolved;
    for (size_t i = 0; i < criteria.Size(); ++i) {
        // The file names a stage by its text. All stages are children of the same object, so the
        // name is looked up among the siblings and replaced by the StageInfo found there.
        const std::string name = criteria[i]["stage"].AsText();
        const Object* other = stage.GetObject().Parent()->FindChild(name);
        if (!other) throw TypeError("unlockCriteria[" + std::to_string(i) + "]", "no stage is called \"" + name + "\"");
        Value criterion = criteria[i];
        (*criterion.Map())["stage"] = other->Find<StageInfo>();
        resolved.push_back(std::move(criterion));
    }
    fields["unlockCriteria"] = std::move(resolved);

    // The file lists surfaces one by one, but the field is a single number with their bits joined:
    // flags of 1 and 4 would give 5, and an empty list gives 0.
    std::vector<SurfaceTypeFlags> surfaces;
    Within("surfaceTypeFlags", [&] { FromValue(surfaces, fields["surfaceTypeFlags"]); });
    int32_t flags = 0;
    for (const SurfaceTypeFlags surface : surfaces) flags |= static_cast<int32_t>(surface);
    fields["surfaceTypeFlags"] = flags;
    Read(stage, record);
}

}  // namespace

// Works in two passes: first every stage gets its object, then the records are read into them. An
// unlock criterion can so name a stage that comes later in the file.
void SetLibrary::ReadStages() {
    const std::string file = FindAssetFile("data/stages", ".json");
    const std::string text = ReadText(file);
    const Value content = ParseContentJson(text, file);

    // Stages are filled when all of them stand, for they name each other.
    std::vector<std::function<void()>> fill;
    const auto make = [&](const Value& record, const std::string& place) {
        const std::string name = record["name"].AsText();
        // The name becomes the object's name, by which ReadStage finds the stages that criteria
        // refer to.
        if (name.empty()) throw TypeError(place, "needs a name");
        StageInfo& stage = Object::Create(name, {.parent = &GetObject()}).Add<StageInfo>();
        // Holds references to the stage and its record, so it must run while content is still
        // alive, that is, before ReadStages ends.
        fill.push_back([&stage, &record, place] { Within(place, [&] { ReadStage(stage, record); }); });
        return &stage;
    };
    WithLines(text, file, [&] {
        const Value& sets = content["sets"];
        for (size_t i = 0; i < sets.Size(); ++i) {
            const std::string place = "sets[" + std::to_string(i) + "]";
            const Value& stages = sets[i]["stages"];
            // SetUpFirstLevelABTest relies on this for the first set, where it uses the stages at
            // 0 and 1.
            if (stages.Size() < 2) throw TypeError(place + ".stages", "needs two stages or more");
            Set set;
            for (size_t k = 0; k < stages.Size(); ++k) {
                set.m_stages.push_back(make(stages[k], place + ".stages[" + std::to_string(k) + "]"));
            }
            Value record = sets[i];
            // The stages are in set.m_stages already; only the set's own fields are left to read.
            record.Map()->Remove("stages");
            Within(place, [&] { Read(set, record); });
            m_sets.push_back(std::move(set));
        }
        // These two belong to no set. They come into play when SetUpFirstLevelABTest puts one at
        // the front of the first set.
        m_level1B = make(content["level1B"], "level1B");
        m_level1C = make(content["level1C"], "level1C");
        for (const auto& read : fill) read();
    });
}

void SetLibrary::OnWake() {
    // Sets that are there already, say from a template, are kept and the file is not read.
    if (m_sets.empty()) ReadStages();
    // Trucks look for theirs before Init.
    for (const Set& set : m_sets) m_stages.insert(m_stages.end(), set.m_stages.begin(), set.m_stages.end());
}

// --- Life

void SetLibrary::Init() {
    // Init can run again, as SetFirstLevelCohort does, so both collections start empty; otherwise
    // every stage would be listed twice.
    m_stages.clear();
    m_stageDict.clear();
    // Must come before the loop, which copies the first stage out of m_sets.
    SetUpFirstLevelABTest();

    for (const Set& set : m_sets) {
        for (const Ref<StageInfo>& stage : set.m_stages) {
            m_stages.push_back(stage);
            // The size after the push is the stage's number, counted from 1 across all sets: with
            // 10 stages in the first set, the second set starts at 11.
            stage->Init(static_cast<int>(m_stages.size()));
            // For a repeated id the first stage keeps the entry and the clash is logged: the same
            // name means one stage listed twice, different names mean two stages sharing an id.
            // Both stay in m_stages.
            const auto [entry, isNew] = m_stageDict.emplace(stage->m_id, stage);
            if (isNew) continue;
            const StageInfo& indexed = *entry->second;
            VorlaCore::LogError(indexed.m_name == stage->m_name
                                    ? stage->m_name + " is included more than once in SetLibrary"
                                    : stage->m_name + " and " + indexed.m_name +
                                          " have the same id: " + std::to_string(stage->m_id));
        }
    }
}

void SetLibrary::SetUpFirstLevelABTest() {
    const Save* save = SaveManager::Current();
    const int cohort = save ? save->m_firstLevelCohort : 0;
    std::vector<Ref<StageInfo>>& first = m_sets.front().m_stages;
    // Kept only the first time, before the slot is overwritten. On later calls first[0] may hold
    // one of the others.
    if (!m_level1) m_level1 = first[0];
    // Without a save the cohort counts as 0. Cohort 1 gets m_level1B, and any other number, such
    // as 2 or 7, gets m_level1C.
    first[0] = cohort == 0 ? m_level1 : cohort == 1 ? m_level1B : m_level1C;
    // The second stage must wait for the first stage that is really played. Its first criterion is
    // the one redirected, so it needs at least one.
    first[1]->m_unlockCriteria.front().m_stage = first[0];
}

void SetLibrary::Reset() {
    SetUpFirstLevelABTest();
    // m_stages has its own references, so the swap in the first set doesn't show here until it is
    // copied.
    m_stages.front() = m_sets.front().m_stages.front();
    for (const Ref<StageInfo>& stage : m_stages) stage->Reset();
}

// --- Questions

std::vector<StageInfo*> SetLibrary::AvailableStages() const {
    std::vector<StageInfo*> available;
    for (const Ref<StageInfo>& stage : m_stages) {
        if (stage->IsAvailableInCurrentGameState()) available.push_back(stage.Get());
    }
    return available;
}

// Counts listed stages only; runs on a first stage of another cohort are left out.
int SetLibrary::TotalNumRuns() const {
    int runs = 0;
    for (const Ref<StageInfo>& stage : m_stages) runs += stage->Runs();
    return runs;
}

int SetLibrary::TotalCompletedStages() const {
    return static_cast<int>(std::count_if(m_stages.begin(), m_stages.end(),
                                          [](const Ref<StageInfo>& stage) { return stage->IsCompleted(); }));
}

StageInfo* SetLibrary::FindStageByName(std::string_view name) const {
    for (const Ref<StageInfo>& stage : m_stages) {
        if (stage->m_name == name) return stage.Get();
    }
    return FirstStage();
}

// An unknown id gives the first stage, so a caller who must know compares m_id afterwards, as
// SetStateFromServer does.
StageInfo* SetLibrary::FindStageById(int32_t id) const {
    for (const Ref<StageInfo>& stage : m_stages) {
        if (stage->m_id == id) return stage.Get();
    }
    return FirstStage();
}

// Crosses the borders of sets: the first stage of the second set gives the last of the first set,
// where Set::GetPreviousStage gives the stage itself.
StageInfo* SetLibrary::GetPreviousStage(const StageInfo& stage) const { return PreviousIn(m_stages, stage); }

StageInfo* SetLibrary::GetNextStage(const StageInfo& stage) const {
    // Stops one short of the end, so the last stage falls through to the code below, as does a
    // stage that isn't listed.
    for (size_t i = 0; i + 1 < m_stages.size(); ++i) {
        if (m_stages[i].Get() == &stage) return m_stages[i + 1].Get();
    }
    const Level* level = Game::Level();
    const StageInfo* loaded = level ? level->StageInfo() : nullptr;
    // Level numbers count from 1, so with 40 stages the last one is 40. If that one is loaded, the
    // answer stays at the end of the list instead of going back to the start.
    if (loaded && loaded->LevelIndex() == static_cast<int>(m_stages.size())) {
        VorlaLoggingController::LogWarning("No Next Stage: returning last stage instead");
        return m_stages.back().Get();
    }
    VorlaLoggingController::LogError("No Next Stage: returning first stage instead");
    return FirstStage();
}

// Developers open those of other releases, too, which no screen leads to.
StageInfo* SetLibrary::GetLastUnlockedStage() const {
    // Lowers i before the body uses it, so three stages are visited as 2, 1, 0 and the unsigned
    // index never wraps inside the loop.
    for (size_t i = m_stages.size(); i-- > 0;) {
        if (m_stages[i]->IsUnlocked() && m_stages[i]->IsAvailableInCurrentGameState()) return m_stages[i].Get();
    }
    return FirstStage();
}

// Several stages may be waiting; the earliest in play order is given, so the next one shows up
// once that is unlocked.
StageInfo* SetLibrary::GetPendingStageUnlock() const {
    for (const Ref<StageInfo>& stage : m_stages) {
        if (!stage->IsUnlocked() && stage->CanUnlock()) return stage.Get();
    }
    return nullptr;
}

const SetLibrary::Set* SetLibrary::GetSetByIndex(int index) const {
    return index < 0 || index >= static_cast<int>(m_sets.size()) ? nullptr : &m_sets[static_cast<size_t>(index)];
}

// An unknown name leads to the set of the first stage, not to null, because the search by name
// falls back to it.
const SetLibrary::Set* SetLibrary::GetSetByTrackName(std::string_view name) const {
    return SetOf(*FindStageByName(name));
}

const SetLibrary::Set* SetLibrary::GetSetByStageId(int32_t id) const { return SetOf(*FindStageById(id)); }

// Looks for the very object, so a first stage that another cohort plays is in no set.
const SetLibrary::Set* SetLibrary::SetOf(const StageInfo& stage) const {
    for (const Set& set : m_sets) {
        for (const Ref<StageInfo>& inSet : set.m_stages) {
            if (inSet.Get() == &stage) return &set;
        }
    }
    return nullptr;
}

bool SetLibrary::IsSetUnlockedInMultiplayer(int index) const {
    const Set* set = GetSetByIndex(index);
    return set && std::any_of(set->m_stages.begin(), set->m_stages.end(), [](const Ref<StageInfo>& stage) {
               return stage->IsUnlocked() && stage->m_unlockSetInMultiplayer;
           });
}

// Switches the first stage that carries the flag and leaves the others alone. Nothing happens for
// a bad index or a set without such a stage.
void SetLibrary::UnlockSetInMultiplayer(int index, bool unlock) {
    const Set* set = GetSetByIndex(index);
    if (!set) return;
    for (const Ref<StageInfo>& stage : set->m_stages) {
        if (stage->m_unlockSetInMultiplayer) return stage->SetIsUnlocked(unlock);
    }
}

void SetLibrary::UnlockAll(bool unlock) {
    for (const Ref<StageInfo>& stage : m_stages) stage->SetIsUnlocked(unlock);
}

void SetLibrary::ClearPlayerLeaderboardEntries() {
    for (const Ref<StageInfo>& stage : m_stages) stage->ClearPlayerLeaderboardEntry();
}

void SetLibrary::SetStateFromServer(const Value& response) {
    for (const auto& [key, value] : ResponseHelper(response).GetDictionary("leaderboards")) {
        const auto id = ParseInt64(key);
        // The id must fit 32 bits before it is narrowed: 4294967297 would otherwise turn into 1
        // and hit a wrong stage.
        if (!id || *id != static_cast<int32_t>(*id)) {
            VorlaCore::LogError("SetLibrary.SetStateFromServer: Invalid level id " + key);
            continue;
        }
        const StageInfo& stage = *FindStageById(static_cast<int32_t>(*id));
        // The search gives the first stage for an unknown id. Without this check that stage would
        // receive another one's leaderboard.
        if (stage.m_id != *id) {
            VorlaCore::LogError("SetLibrary.SetStateFromServer: Could not find stage for id " + key);
            continue;
        }
        // A value that isn't a list is passed on as an empty one.
        stage.Leaderboard()->ParseServerResponse(value.IsList() ? *value.List() : ValueList());
    }
}

// --- For developers

void SetLibrary::SetFirstLevelCohort(int cohort) {
    Save* save = SaveManager::Current();
    if (!save || save->m_firstLevelCohort == cohort) return;
    save->m_firstLevelCohort = cohort;
    // Reads the cohort from the save, so it has to follow the assignment above.
    Init();

    StageInfo* stage = Game::Level() ? Game::Level()->StageInfo() : nullptr;
    // The loaded stage may be the first stage that was just swapped out. The player is then sent
    // to the new first one, as when the loaded stage is locked or there is none.
    const bool isListed = std::find(m_stages.begin(), m_stages.end(), Ref<StageInfo>(stage)) != m_stages.end();
    if (!stage || !stage->IsUnlocked() || !isListed) stage = FirstStage();
    if (Game::LoginManager()) Game::LoginManager()->SyncServer();
    EventRouter& events = EventRouter::Global();
    VorlaScreenManager::RefreshTopBar();
    events.RouteEvent(VorlaUIEventCode::GoToScreen, ValueList{ScreenNames::LevelSelect, Value(stage)});
}
