/*
 * Turns the JSON text of a stage into an object carrying a Level or a LevelChunk. ParseStage picks
 * the component, ReadLevel fills its plain fields and reads the sections in order, and the rules
 * about the stage as a whole come last, since they need the complete list. Within a section the
 * ground is read before the pickups, whose heights are counted from it. FindStage goes through a
 * store that belongs to the current world and reads each name once.
 */
#include "game/track/StageFile.h"

#include <algorithm>
#include <map>

#include "engine/base/Json.h"
#include "engine/base/TextForms.h"
#include "engine/scene/Resources.h"
#include "game/track/LevelChunk.h"
#include "game/track/build/Hills.h"

// Short forms are first written out as the records they stand for; the tables
// of the records then do the rest, unknown keys included.

namespace {

// A place past the end of the list gives the fallback, which is what makes trailing entries
// optional. An entry that is there but isn't a number is an error.
float Number(const Value& list, size_t index, float fallback) {
    if (index >= list.Size()) return fallback;
    if (!list[index].IsNumber()) throw TypeError("expected a number in place " + std::to_string(index + 1));
    return list[index].AsFloat();
}

void NeedSize(const Value& list, size_t least, size_t most) {
    if (!list.IsList() || list.Size() < least || list.Size() > most) {
        throw TypeError("expected a list of " + std::to_string(least) + " to " + std::to_string(most) + " entries");
    }
}

// Two entries leave the slope to rounding, a third sets it for both sides, and a fourth gives the
// outgoing side its own: [35,6,0.2] arrives and leaves at 0.2, [35,6,0.2,0] leaves level.
Curve ReadHill(const Value& value) {
    if (value.Size() < 2) throw TypeError("a hill needs two keys or more");
    std::vector<Curve::Key> keys;
    std::vector<size_t> rounded;
    for (size_t i = 0; i < value.Size(); ++i) {
        const Value& key = value[i];
        NeedSize(key, 2, 4);
        const float slope = Number(key, 2, 0);
        keys.push_back({Number(key, 0, 0), Number(key, 1, 0), slope, Number(key, 3, slope)});
        if (i > 0 && keys[i].time <= keys[i - 1].time) {
            throw TypeError("key " + std::to_string(i + 1) + " doesn't lie behind the one before it");
        }
        // Only noted for now, because Smooth works on the finished curve. The slope of 0 stored so
        // far gets replaced there.
        if (key.Size() == 2) rounded.push_back(i);
    }
    Curve curve(std::move(keys));
    for (const size_t i : rounded) curve.Smooth(i);
    return curve;
}

// Both forms may be mixed in one list. A nested list goes to make, which appends by itself and may
// add several records; any other entry is read as one record over the defaults, and its position
// is taken as written, without adding the ground's height.
template <class Record, class Make>
void ReadList(std::vector<Record>& to, const Value& value, const Make& make) {
    if (!value.IsList() && !value.IsNone()) throw TypeError("expected a list");
    for (size_t i = 0; i < value.Size(); ++i) {
        Within("[" + std::to_string(i) + "]", [&] {
            if (value[i].IsList()) return make(value[i]);
            RefuseUnknownKeys(TypeOf<Record>(), value[i]);
            FromValue(to.emplace_back(), value[i]);
        });
    }
}

// The ground must be final by now, since heights are turned into absolute ones here: fuel [60,1]
// over ground at -1 ends up at y = 0.
void ReadPickups(LevelSection& section, const Value& coins, const Value& fuel, const Value& props) {
    const Curve& ground = section.HillCurve();
    const auto above = [&](float x, float height) { return Vec3(x, ground.At(x) + height, 0); };
    Within("coins", [&] {
        ReadList(section.m_coins, coins, [&](const Value& list) {
            NeedSize(list, 2, 5);
            if (Number(list, 3, 1) > 100) throw TypeError("more than 100 coins in a row");  // would fill the memory
            const int count = static_cast<int>(Number(list, 3, 1));
            for (int i = 0; i < count; ++i) {
                // Each coin is lifted from the ground under its own x, so a row follows the slope.
                // [12,1.2,1,6,2] gives x = 12, 14, 16, 18, 20 and 22.
                const float x = Number(list, 0, 0) + static_cast<float>(i) * Number(list, 4, 2);
                LevelSection::Coin& coin = section.m_coins.emplace_back();
                coin.m_position = above(x, Number(list, 1, 0));
                coin.m_value = static_cast<int>(Number(list, 2, 1));
            }
        });
    });
    Within("fuel", [&] {
        ReadList(section.m_fuel, fuel, [&](const Value& list) {
            NeedSize(list, 2, 2);
            section.m_fuel.emplace_back().m_position = above(Number(list, 0, 0), Number(list, 1, 0));
        });
    });
    Within("props", [&] {
        ReadList(section.m_props, props, [&](const Value& list) {
            NeedSize(list, 3, 5);
            LevelSection::Prop& prop = section.m_props.emplace_back();
            WriteValue(TypeOf<LevelSection::Prop::PropType>(), &prop.m_type, list[0]);
            prop.m_position = above(Number(list, 1, 0), Number(list, 2, 0));
            prop.m_rotation = Number(list, 3, 0);
            RefuseUnknownKeys(TypeOf<LevelSection::Prop>(), list[4]);
            if (list.Size() > 4) FromValue(prop, list[4]);
        });
    });
}

// What the layout and the build would stumble over.
void Check(const LevelSection& section) {
    // Runs before and after the pickups are read, so the tiers of coins are caught in the second
    // run. Outside hills the curve follows from the obstacle, hence the error that names the
    // length.
    const std::vector<Curve::Key>& keys = section.HillCurve().Keys();
    if (keys.size() < 2) throw TypeError("hillCurve", "a hill needs two keys or more");
    for (size_t i = 1; i < keys.size(); ++i) {
        if (keys[i].time <= keys[i - 1].time) {
            throw TypeError(section.m_type == LevelSection::LevelSectionType::Hill ? "hillCurve" : "length",
                            "must lead forward");
        }
    }
    if (section.m_type == LevelSection::LevelSectionType::CarCrushing && section.m_carCrushingLength != 30)
        throw TypeError("carCrushingLength", "must be 30, as long as the ground under the cars");
    // Written as a negation so that a NaN is refused along with zero and negative steps.
    if (!(section.m_lengthSampleOffset > 0)) throw TypeError("lengthSampleOffset", "must be above 0");
    if (!(section.m_equaliseSampleOffset > 0)) throw TypeError("equaliseSampleOffset", "must be above 0");
    for (size_t i = 0; i < section.m_coins.size(); ++i) {
        const int tier = section.m_coins[i].m_value;
        if (tier < 1 || tier > 3) throw TypeError("coins", "tier " + std::to_string(tier) + " is none of 1, 2 and 3");
    }
}

// The keys coins, fuel and props are field names too, so they are held back from the read by
// table, which doesn't know the short forms. The key hill is applied after that read and so
// replaces a hillCurve written beside it.
LevelSection ReadSection(const Value& value) {
    if (!value.IsMap()) throw TypeError("expected { … }");
    LevelSection section;
    ValueMap fields;
    Value hill, coins, fuel, props;
    for (const auto& [key, entry] : *value.Map()) {
        if (key == "hill")
            hill = entry;
        else if (key == "coins")
            coins = entry;
        else if (key == "fuel")
            fuel = entry;
        else if (key == "props")
            props = entry;
        else
            fields[key] = entry;
    }
    const Value written = std::move(fields);
    RefuseUnknownKeys(TypeOf<LevelSection>(), written);
    FromValue(section, written);
    if (!hill.IsNone()) Within("hill", [&] { section.m_hillCurve = ReadHill(hill); });
    Check(section);  // before the pickups, which stand on the ground
    ReadPickups(section, coins, fuel, props);
    Check(section);
    return section;
}

// Things wake up to the end of the last hill less k_asleepAtEnds. Hills of 70 and 40 m followed by
// a ravine put the limit at 110 m less that margin; the ravine doesn't move it. Without a hill the
// limit stays 0. Chunks, pre-built tracks and stages with levels to append are exempt.
void RefuseWhatNeverWakes(const Level& level) {
    if (level.m_preBuildTrack || !level.m_levelsToAppend.empty() || dynamic_cast<const LevelChunk*>(&level)) return;
    using SectionType = LevelSection::LevelSectionType;
    float end = 0, awake = 0;  // metres from the start
    for (const LevelSection& section : level.m_levelSections) {
        end += section.Span();
        if (section.m_type == SectionType::Hill) awake = end - Hills::k_asleepAtEnds;
    }
    float start = 0;
    for (size_t i = 0; i < level.m_levelSections.size(); ++i) {
        const LevelSection& section = level.m_levelSections[i];
        const auto refuseAt = [&](float x, const std::string& what) {
            if (start + x < awake) return;
            throw TypeError("sections[" + std::to_string(i) + "]." + what,
                            "would never appear: nothing wakes behind the last hill, nor in its last " +
                                FormatNumber(Hills::k_asleepAtEnds, "0") + " m");
        };
        // A prop's x is in the frame of its section, whose curve needn't begin at 0.
        for (size_t j = 0; j < section.m_props.size(); ++j)
            refuseAt(section.m_props[j].m_position.x - section.FirstTime(), "props[" + std::to_string(j) + "]");
        const bool isCrumbling =
            section.m_type == SectionType::Ravine && section.m_bridgeType == LevelSection::BridgeType::Crumble;
        if (section.m_type == SectionType::CarCrushing || isCrumbling) refuseAt(0, "type");
        start += section.Span();
    }
}

// Leaves end just behind the last finish. For Hill, FinishLine, Hill it stops at 2 and the error
// names sections[1]. A stage without a finish reaches 0 and passes.
void RefuseRoadBehindFinish(const Level& level) {
    const std::vector<LevelSection>& sections = level.m_levelSections;
    size_t end = sections.size();  // behind the last finish; those before it don't stay
    while (end > 0 && sections[end - 1].m_type != LevelSection::LevelSectionType::FinishLine) --end;
    if (end == 0 || end == sections.size() || !level.m_levelsToAppend.empty()) return;
    throw TypeError("sections[" + std::to_string(end - 1) + "].type",
                    "the finish must be the last section, or nobody arrives");
}

void ReadLevel(Level& level, const Value& value) {
    if (!value.IsMap()) throw TypeError("expected { … }");
    ValueMap fields;
    for (const auto& [key, entry] : *value.Map()) {
        if (key != "sections") fields[key] = entry;
    }
    const Type& type = dynamic_cast<LevelChunk*>(&level) ? TypeOf<LevelChunk>() : TypeOf<Level>();
    const Value written = std::move(fields);
    RefuseUnknownKeys(type, written);
    // The address loses its type here, so it must be that of the very class the table describes; a
    // LevelChunk and its Level base need not share one.
    WriteValue(type, type.name == "LevelChunk" ? static_cast<void*>(static_cast<LevelChunk*>(&level)) : &level,
               written);

    const Value& sections = value["sections"];
    for (size_t i = 0; i < sections.Size(); ++i) {
        Within("sections[" + std::to_string(i) + "]",
               [&] { level.m_levelSections.push_back(ReadSection(sections[i])); });
    }
    const bool hasHill = std::ranges::any_of(level.m_levelSections, [](const LevelSection& section) {
        return section.m_type == LevelSection::LevelSectionType::Hill;
    });
    if (!hasHill && level.m_levelType == Level::LevelType::Standard)
        throw TypeError("sections", "a stage needs a hill");
    RefuseWhatNeverWakes(level);
    RefuseRoadBehindFinish(level);
}

class StageStore {
public:
    explicit StageStore(World&) {}

    // The slot is made before the file is looked for, so a failure leaves null in it, and later
    // calls return that null without reading or logging again.
    Object* Find(const std::string& name) {
        if (const auto found = m_stages.find(name); found != m_stages.end()) return found->second.get();
        std::unique_ptr<Object>& stage = m_stages[name];
        const std::string file = FindAssetFile(name, ".json");
        if (file.empty()) {
            LogError("There is no stage '" + name + "'");
            return nullptr;
        }
        try {
            stage = ParseStage(ReadText(file), file);
        } catch (const std::exception& error) {
            LogError(error.what());
        }
        return stage.get();
    }

private:
    std::map<std::string, std::unique_ptr<Object>> m_stages;  // none where the file is missing or broken
};

}  // namespace

Object* FindStage(std::string_view name) { return World::Current().Service<StageStore>().Find(std::string(name)); }

std::unique_ptr<Object> ParseStage(std::string_view json, const std::string& file) {
    const Value value = ParseContentJson(json, file);
    // Owned from the start, so a throw while reading destroys the half-filled object.
    std::unique_ptr<Object> stage(&Object::CreateInTemplate(AssetName(file), nullptr));
    // The presence of either key is enough, even with "isStartChunk": false.
    const bool isChunk = !value["isStartChunk"].IsNone() || !value["difficulty"].IsNone();
    Level& level = isChunk ? stage->Add<LevelChunk>() : stage->Add<Level>();
    WithLines(json, file, [&] { ReadLevel(level, value); });
    return stage;
}
