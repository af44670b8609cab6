/*
 * Lays the hill sections of a track as things to see and things to drive on. Place gives a slot
 * its section; Draw then turns the section's height curve into m_columns, from which the ground
 * and roadside meshes are both filled, and LayLines takes physics lines from the same curve. In a
 * slot's pairs, index 0 serves the props and index 1 the player, whose grip and drag UpdatePhysics
 * scales by the truck. LoadSurfaces has to run before anything is placed, or the colliders get
 * null materials.
 */
#include "game/track/build/Hills.h"

#include <algorithm>
#include <cmath>

#include "engine/physics/Collider.h"
#include "engine/physics/Effector.h"
#include "engine/render/Mesh.h"
#include "engine/render/Renderer.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckController.h"

namespace {

using Surface = LevelSection::SurfaceType;
using SectionType = LevelSection::LevelSectionType;

constexpr float k_blendDistance = 10;     // metres over which a surface fades in
constexpr float k_columnDistance = 0.7f;  // metres between the corners of the mesh
constexpr float k_colliderDistance = 0.5f;
constexpr float k_sightBehind = 25, k_sightAhead = 70;  // metres from the truck
constexpr float k_slopeOffset = 0.1f;                   // either side of a point, to measure how it slopes
constexpr float k_besideObstacles = 5;  // metres without palms and the like: gates and towers reach there
constexpr float k_groove = 0.08f, k_grooveWidth = 0.3f;  // where two kinds of cake meet

// Eases from 0 to 1 with no slope at either end; 0.25 gives about 0.16 and 0.5 gives 0.5. Callers
// may pass a bare distance over a length, since anything outside 0 to 1 is clamped.
float Smooth(float t) {
    t = std::clamp(t, 0.0f, 1.0f);
    return t * t * (3 - 2 * t);
}

// Unit vector between two points, or zero if they all but coincide, instead of a division by
// nothing. With a zero direction the normal made from it is zero too, so a layer then moves its
// point nowhere.
Vec2 Direction(Vec2 from, Vec2 to) {
    const Vec2 way = to - from;
    const float length = std::hypot(way.x, way.y);
    return length > 1e-5f ? way / length : Vec2(0);
}

// The same three kinds that have a case in LayerOf and a drag in UpdatePhysics; another kind with
// a layer needs an entry in all three places.
bool HasLayer(Surface surface) {
    return surface == Surface::Sand || surface == Surface::Snow || surface == Surface::Mud;
}

// As seen, and the length over which it fades in. What slows a truck in sand lies higher than the eye sees.
struct Layer {
    // The fade of 1 matters for surfaces without a layer: callers divide by it.
    float thickness = 0, fade = 1;
};
// Snow and mud bring their thickness with the section, while for sand the caller chooses:
// k_seenSand for the mesh, k_sandThickness for the physics line, or 0 where just the fade is
// wanted.
Layer LayerOf(const LevelSection& section, float sand) {
    switch (section.m_surfaceType) {
        case Surface::Sand: return {sand, LevelSection::k_sandThicknessFade};
        case Surface::Snow: return {section.m_snowThickness, section.m_snowThicknessFade};
        case Surface::Mud: return {section.m_mudThickness, section.m_mudThicknessFade};
        default: return {};
    }
}
constexpr float k_seenSand = 0.025f;

}  // namespace

bool Hills::Takes(const LevelSection& section) const { return section.m_type == SectionType::Hill; }

// Loads one shared material for each surface and makes a blank partner for the player. The partner
// gets its friction in UpdatePhysics, so the shared one stays as loaded.
void Hills::LoadSurfaces() {
    for (size_t i = 0; i < k_surfaces; ++i) {
        m_surfaces[i] = LoadResource<PhysicsMaterial>(EnumName(static_cast<Surface>(i)) + "Material2D");
        m_playersSurfaces[i] = std::make_shared<PhysicsMaterial>();
    }
}

const std::shared_ptr<PhysicsMaterial>& Hills::SurfaceMaterial(LevelSection::SurfaceType surface,
                                                               bool isPlayers) const {
    return (isPlayers ? m_playersSurfaces : m_surfaces)[static_cast<size_t>(surface)];
}

// Materials and roadside are loaded before any slot is placed, because Draw uses both. A streamed
// track leaves its slots without a section here, which is why UpdatePhysics skips negative ones.
void Hills::Build() {
    for (const int section : m_sections) MaterialOf(section);  // or the race waits for pictures
    m_roadside.Load(m_level.m_environmentType, m_level.SceneryShift());
    m_needed = CountNeeded();
    for (int i = 0; i < SlotCount(); ++i) m_slots.push_back(MakeSlot());
    if (!IsStreamed()) PlaceFrom(0);
}

// Takes and returns places in m_sections, not section numbers. It goes back at least one section,
// then on until one starts no nearer than k_sightBehind before the current start, or the first is
// reached. If sections start at 0, 20 and 40, then for the last one sight is 15, 20 is still too
// near, and the answer is 0.
int Hills::FirstFor(int current) const {
    const auto place = static_cast<size_t>(current);
    const float sight = m_level.FindSection(m_sections[place])->m_startPos.x - k_sightBehind;
    int first = std::max(current - 1, 0);
    while (first > 0 && m_level.FindSection(m_sections[static_cast<size_t>(first)])->m_startPos.x > sight) --first;
    return first;
}

// Finds the most sections in sight at once, over all places a truck can be. It looks ahead from
// the end of the current section and back from its start, the worst case for both. With sections
// of 60 m from 0 on and the truck in the third, sight ends at 180 + 70 = 250: the second to the
// fifth are needed, so 4 slots.
int Hills::CountNeeded() const {
    int slots = 3;
    for (size_t current = 0; current < m_sections.size(); ++current) {
        const float sight = m_level.FindSection(m_sections[current])->m_endPos.x + k_sightAhead;
        size_t end = current;
        while (end < m_sections.size() && m_level.FindSection(m_sections[end])->m_startPos.x < sight) ++end;
        slots = std::max(slots, static_cast<int>(end) - FirstFor(static_cast<int>(current)));
    }
    return slots;
}

// Makes the objects of one slot, empty. The colliders start disabled, for they have no points
// until LayLines gives them some.
Hills::Slot Hills::MakeSlot() const {
    const std::string environment = EnumName(m_level.m_environmentType);
    const auto make = [&](const char* name, const char* layer) -> Object& {
        Object& object = Object::Create(environment + name);
        object.SetTag("LevelAsset");
        if (layer) object.SetLayer(LayerNumber(layer));
        return object;
    };
    Slot slot;
    // A mesh for each renderer, never a shared one: Draw refills it in place, and another slot
    // would change with it.
    const auto seen = [](MeshRenderer& made) { made.SetMesh(std::make_shared<Mesh>()); };
    slot.mesh = &make("Hill", "Ground Mesh").Add<MeshRenderer>(seen);
    slot.roadside = &make("HillRoadside", "Projected Shadow Caster").Add<MeshRenderer>(seen);
    slot.ground = {&make("HillColliderProps", "Hill Props").AddDisabled<EdgeCollider>(),
                   &make("HillColliderPlayer", "Hill Player").AddDisabled<EdgeCollider>()};
    const std::array<const char*, 2> names{"HillEffectorProps", "HillEffectorPlayer"};
    // The order has to match the names above and the index test in UpdatePhysics: the second list
    // is the one whose drag follows the truck.
    const std::array<const char*, 2> slowed{"Player Only, Opponent Only", "Player Near, Player Far, Antenna Player"};
    for (size_t i = 0; i < 2; ++i) {
        Object& object = make(names[i], "Ground Mesh");  // its drag chooses by itself: no need for contacts
        slot.layer[i] = &object.AddDisabled<EdgeCollider>();
        slot.layer[i]->SetTrigger(true);
        slot.drag[i] = &object.Add<AreaEffector>();
        slot.drag[i]->SetLayers(TextForm<LayerSet>::Parse(slowed[i]).mask);
    }
    return slot;
}

// Each effector sits on the object of its layer collider and goes with it, so it needs no call of
// its own. The surface materials stay loaded.
void Hills::Unload() {
    for (const Slot& slot : m_slots) {
        DestroyNow(&slot.mesh->GetObject());
        DestroyNow(&slot.roadside->GetObject());
        for (size_t i = 0; i < 2; ++i) {
            DestroyNow(&slot.ground[i]->GetObject());
            DestroyNow(&slot.layer[i]->GetObject());
        }
    }
    m_slots.clear();
    m_materials.clear();
    PlaceAnew();
}

// Keeps the slots in track order while the track moves past them. From A B C D, 1 gives B C D A,
// so that A can be used ahead, and -1 gives D A B C. The count may not exceed the number of slots
// in either direction.
void Hills::Rotate(int slots) {
    std::rotate(m_slots.begin(), slots > 0 ? m_slots.begin() + slots : m_slots.end() + slots, m_slots.end());
}

// The section is stored first, since Draw and LayLines both read it from the slot.
void Hills::Place(int at, int section) {
    Slot& slot = m_slots[static_cast<size_t>(at)];
    slot.section = section;
    Draw(slot);
    LayLines(slot);
}

// --- What is seen

void Hills::Draw(const Slot& slot) {
    // Fills m_columns, scratch space that the next call overwrites; both meshes below are made
    // from it, so this has to come first.
    FindColumns(slot.section);
    // A side is open at either end of the track and beside anything but a hill. There the ground
    // gets a wall and the roadside keeps its distance.
    const auto isOpen = [&](int neighbour) {
        return neighbour < 0 || neighbour >= static_cast<int>(m_level.m_levelSections.size()) ||
               m_level.m_levelSections[static_cast<size_t>(neighbour)].m_type != SectionType::Hill;
    };
    const GroundEnds ends{.foot = m_level.BackgroundHeight(),
                          .closesStart = isOpen(slot.section - 1),
                          .closesEnd = isOpen(slot.section + 1)};
    FillGround(*slot.mesh->SharedMesh(), m_columns, ends);
    slot.mesh->SetSharedMaterial(MaterialOf(slot.section));
    const LevelSection& section = *m_level.FindSection(slot.section);
    m_billboards.clear();
    // Billboards are stored relative to the section, but the columns are in world metres.
    for (const float x : section.m_billboards) m_billboards.push_back(section.ToWorld({x, 0, 0}).x);
    m_roadside.Fill(*slot.roadside->SharedMesh(), m_columns, ends.foot,
                    {ends.closesStart ? k_besideObstacles : 0, ends.closesEnd ? k_besideObstacles : 0}, m_billboards);
}

// One material for each pair of surface and predecessor, shared by all sections with that pair.
// With no predecessor the ID is negative and the surface stands in for its own, which makes
// GroundMaterial choose the plain material without a blend.
const std::shared_ptr<Material>& Hills::MaterialOf(int section) {
    const Surface surface = m_level.FindSection(section)->m_surfaceType;
    const int before = m_level.GetSurfaceTypeID(section - 1);
    std::shared_ptr<Material>& material = m_materials[{surface, before}];
    if (!material) {
        material =
            GroundMaterial(m_level.m_environmentType, surface, before < 0 ? surface : static_cast<Surface>(before));
    }
    return material;
}

// Samples the section's curve from start to end into m_columns. Curve times count as metres along
// x, so a time less `first` is the distance from the section's start.
void Hills::FindColumns(int index) {
    const std::vector<LevelSection>& track = m_level.m_levelSections;
    const auto i = static_cast<size_t>(index);
    const LevelSection& section = track[i];
    const LevelSection* before = i > 0 ? &track[i - 1] : nullptr;
    const LevelSection* after = i + 1 < track.size() ? &track[i + 1] : nullptr;
    const Curve& ground = section.HillCurve();
    const float first = section.FirstTime(), last = section.LastTime();

    // The slope at a join is that of both sides together, unless the ground ends there.
    const auto beyond = [](const LevelSection* neighbour, bool isCapped) {
        return neighbour && !isCapped && neighbour->m_type != SectionType::Ravine;
    };
    const bool goesOnBefore = beyond(before, section.m_startCap), goesOnAfter = beyond(after, section.m_endCap);
    // Height at a time that may lie just outside the section. There the neighbour's curve is
    // shifted to meet this one: if the previous curve ends at 3 and this begins at 1, a point 0.1
    // m back is 1 + its height there - 3. So both sections find nearly the same slope at the join,
    // and the light shows no crease. Where the ground ends, the time is held at the edge and the
    // slope is that of this side alone.
    const auto sample = [&](float time) {
        const float noise = m_level.NoiseAt(section, section.m_startPos.x + time - first);
        if (time < first) {
            if (!goesOnBefore) return Vec2(first, ground.At(first) + noise);
            const Curve& other = before->HillCurve();
            return Vec2(time, ground.At(first) + other.At(before->LastTime() + time - first) -
                                  other.Keys().back().value + noise);
        }
        if (time > last) {
            if (!goesOnAfter) return Vec2(last, ground.At(last) + noise);
            const Curve& other = after->HillCurve();
            return Vec2(time, ground.At(last) + other.At(after->FirstTime() + time - last) -
                                  other.Keys().front().value + noise);
        }
        return Vec2(time, ground.At(time) + noise);
    };

    // Beside the level ground of a gate the groove would be a step.
    const auto dips = [](const LevelSection* neighbour, bool isCapped) {
        return isCapped && neighbour && neighbour->m_type == SectionType::Hill;
    };
    const bool dipsBefore = dips(before, section.m_startCap), dipsAfter = dips(after, section.m_endCap);

    const Layer layer = LayerOf(section, k_seenSand);
    const float thicknessBefore = before ? LayerOf(*before, k_seenSand).thickness : 0;
    const bool fadesIn = section.m_startBlend || section.m_startCap, fadesOut = section.m_endBlend || section.m_endCap;

    const float length = section.GetSectionLength();
    // A whole number of pictures, so that the next section, which starts again at 0, continues the
    // pattern without a seam. A length of 62 m gives 10 pictures, each stretched to 6.2 m.
    const int pictures = std::max(1, static_cast<int>(std::lround(length / 6)));
    const int mostColumns = static_cast<int>(Mesh::k_mostVertices / k_groundRows) - 2;
    // These are the gaps; one more column is made than that. A section of 60 m has 85 gaps and 86
    // columns, unless the mesh allows fewer.
    const int columns = std::clamp(static_cast<int>(length / k_columnDistance), 2, mostColumns);
    m_columns.clear();
    for (int column = 0; column <= columns; ++column) {
        const float share = static_cast<float>(column) / static_cast<float>(columns);
        // The curve maps even shares to uneven times. The last column takes `last` itself, so the
        // mesh reaches the join whatever the curve gives at 1.
        const float time = column == columns
                               ? last
                               : first + (last - first) * std::clamp(section.m_equaliseCurve.At(share), 0.0f, 1.0f);
        const float sinceStart = time - first, toEnd = last - time;
        const Vec2 along = Direction(sample(time - k_slopeOffset), sample(time + k_slopeOffset));

        float thickness = layer.thickness, shown = 1;
        if (HasLayer(section.m_surfaceType)) {
            const float risen = Smooth(sinceStart / layer.fade);
            // After a blend or cap the layer grows out of nothing; otherwise it changes from the
            // neighbour's thickness to its own, so no step shows between the two.
            if (fadesIn)
                shown = risen;
            else
                thickness = thickness * risen + thicknessBefore * (1 - risen);
            if (fadesOut) shown *= Smooth(toEnd / layer.fade);
        }

        GroundColumn& made = m_columns.emplace_back();
        const float x = section.m_startPos.x + sinceStart;
        made.up = Vec2(-along.y, along.x);
        // Taking off the curve's first value puts its beginning at the height of m_startPos. The
        // layer is then added along the normal, not straight up, so it is as thick on a slope as
        // on the flat.
        made.place = Vec2(x, section.m_startPos.y + ground.At(time) - ground.Keys().front().value +
                                 m_level.NoiseAt(section, x)) +
                     made.up * (thickness * shown);
        // Without a groove both distances are k_grooveWidth, which eases to 1 and lowers nothing.
        // With one, the ground lies 0.08 m lower at the join, 0.04 m at 0.15 m from it, and level
        // again at 0.3 m.
        const float toCap = std::min(dipsBefore ? sinceStart : k_grooveWidth, dipsAfter ? toEnd : k_grooveWidth);
        made.place.y -= k_groove * (1 - Smooth(toCap / k_grooveWidth));
        made.along = share * static_cast<float>(pictures);
        made.blend = section.m_startBlend ? std::clamp(sinceStart / k_blendDistance, 0.0f, 1.0f) : 1;
        made.firmness = section.m_surfaceType == Surface::Mud ? 1 - shown : 1;
        if (section.m_waterPool && section.m_waterPoolLength > 0) {
            // Sand behind the pool, for palms to stand on. None at both ends, for the neighbours have none.
            constexpr float k_aboveWater = 0.3f;
            // How far the ground lies below 0.3 m over the water: 2 m under it gives a bank of 2.3
            // m, and ground that is higher already gives none.
            const float dry = section.m_startPos.y + section.m_waterPoolHeight + k_aboveWater - made.place.y;
            // Smooth gets plain metres here, so the bank rises over the first metre and falls over
            // the last.
            made.bank = std::max(dry, 0.0f) * Smooth(std::min(sinceStart, toEnd));
        }
    }
}

// --- What carries and slows

std::vector<Vec2> Hills::GroundLine(int index) const {
    const LevelSection& section = m_level.m_levelSections[static_cast<size_t>(index)];
    const Curve& ground = section.HillCurve();
    const float first = section.FirstTime(), last = section.LastTime();
    const Vec2 start = section.m_startPos;
    const float offset = start.y - ground.Keys().front().value;
    std::vector<Vec2> line;
    line.reserve(static_cast<size_t>((last - first) / k_colliderDistance) + 2);
    for (int i = 0;; ++i) {
        // Worked out from the index rather than added up, so rounding does not grow along the
        // section.
        const float time = first + k_colliderDistance * static_cast<float>(i);
        if (time >= last) break;
        const float x = start.x + time - first;
        line.push_back({x, offset + ground.At(time) + m_level.NoiseAt(section, x)});
    }
    // The end gets a point of its own, as the length is seldom a multiple of the step: 10.2 m
    // gives 21 points from 0 to 10 and this one at 10.2.
    line.push_back({start.x + last - first, offset + ground.At(last)});
    return line;
}

// Lifts a ground line to the top of its layer, along the normal of each piece.
void Hills::Raise(std::vector<Vec2>& line, int index) const {
    const std::vector<LevelSection>& track = m_level.m_levelSections;
    const auto i = static_cast<size_t>(index);
    const LevelSection& section = track[i];
    const auto thicknessOf = [](const LevelSection& of) {
        return LayerOf(of, LevelSection::k_sandThickness).thickness;
    };
    const auto goesOn = [&](const LevelSection& neighbour) {
        return neighbour.m_type == SectionType::Hill && neighbour.m_surfaceType == section.m_surfaceType;
    };
    const float own = thicknessOf(section);
    // A neighbour counts only if it is a hill of the same surface; from any other the layer starts
    // at nothing.
    const float before = i > 0 && goesOn(track[i - 1]) ? thicknessOf(track[i - 1]) : 0;
    // This is the section's own thickness, not the neighbour's: the change to another happens in
    // the next section, which starts from its `before`. The end of the track counts as going on,
    // so the layer does not thin out towards it.
    const float after = i + 1 == track.size() || goesOn(track[i + 1]) ? own : 0;
    const float fade = LayerOf(section, 0).fade;
    const float from = line.front().x, to = line.back().x;
    for (size_t point = 0; point + 1 < line.size(); ++point) {
        Vec2& p = line[point];
        // The next point has not been lifted yet, so the direction is that of the bare ground.
        // Going through the line backwards would spoil it.
        const Vec2 along = Direction(p, line[point + 1]);
        const float risen = Smooth((p.x - from) / fade), left = Smooth((to - p.x) / fade);
        // With 0.4 m of its own, nothing on either side and a fade of 2 m, a point 1 m from the
        // start of a long section is lifted by 0.2 m.
        const float thickness = after * (1 - left) + left * (own * risen + before * (1 - risen));
        p += Vec2(-along.y, along.x) * thickness;
    }
}

// Gives a slot's colliders their points and materials, also again when the truck's way with snow
// changes. The triggers follow the top of the layer, while the ground stays beneath it, except for
// snow that is driven on top of.
void Hills::LayLines(const Slot& slot) {
    const LevelSection& section = m_level.m_levelSections[static_cast<size_t>(slot.section)];
    std::vector<Vec2> line = GroundLine(slot.section);
    std::vector<Vec2> raised = line;
    if (HasLayer(section.m_surfaceType)) Raise(raised, slot.section);
    const bool isOnTop = m_isOnSnow && section.m_surfaceType == Surface::Snow;
    for (size_t i = 0; i < 2; ++i) {
        EdgeCollider& ground = *slot.ground[i];
        // Off while material and points change, so the collider comes back with both new.
        ground.SetEnabled(false);
        ground.SetMaterial(SurfaceMaterial(section.m_surfaceType, i == 1));
        ground.SetPoints(isOnTop ? raised : line);
        ground.SetEnabled(true);
        slot.layer[i]->SetEnabled(false);
        slot.layer[i]->SetPoints(raised);
        slot.layer[i]->SetEnabled(HasLayer(section.m_surfaceType));
    }
}

// The stretch from the first slot's start to the last one's end, which relies on the slots being
// in track order. It is empty without slots or when either end has no section.
Level::Window Hills::Shown() const {
    if (m_slots.empty()) return {0, 0};
    const LevelSection* first = m_level.FindSection(m_slots.front().section);
    const LevelSection* last = m_level.FindSection(m_slots.back().section);
    return first && last ? Level::Window{first->m_startPos.x, last->m_endPos.x} : Level::Window{0, 0};
}

// Brings friction, drag and snow lines in step with the player's truck; without a truck every
// scale is 1.
void Hills::UpdatePhysics() {
    const Truck* loaded = Level::PlayerTruck();
    const TruckController* truck = loaded ? loaded->TruckController() : nullptr;
    // The order has to be that of SurfaceType, whose values index these arrays.
    const std::array<float, k_surfaces> grip =
        truck ? std::array<float, k_surfaces>{truck->m_tarmacFrictionScale, truck->m_sandFrictionScale,
                                              truck->m_iceFrictionScale, truck->m_snowFrictionScale,
                                              truck->m_mudFrictionScale}
              : std::array<float, k_surfaces>{1, 1, 1, 1, 1};
    for (size_t i = 0; i < k_surfaces; ++i) {
        // Always worked out from the shared material, so repeated calls do not multiply the scale
        // again.
        if (m_surfaces[i]) m_playersSurfaces[i]->m_friction = m_surfaces[i]->m_friction * grip[i];
    }
    const bool hasOtherSnow = truck && truck->m_snowSpeciality != m_isOnSnow;
    // Has to be stored before the loop, because LayLines reads it to choose between ground and top
    // of the snow.
    if (hasOtherSnow) m_isOnSnow = truck->m_snowSpeciality;

    for (const Slot& slot : m_slots) {
        if (slot.section < 0) continue;
        const LevelSection& section = *m_level.FindSection(slot.section);
        if (hasOtherSnow && section.m_surfaceType == Surface::Snow) LayLines(slot);
        float drag = 0, angularDrag = 0, scale = 1;
        switch (section.m_surfaceType) {
            case Surface::Sand: drag = section.m_sandDrag, angularDrag = section.m_sandAngularDrag; break;
            case Surface::Snow: drag = section.m_snowDrag, angularDrag = section.m_snowAngularDrag; break;
            case Surface::Mud: drag = section.m_mudDrag, angularDrag = section.m_mudAngularDrag; break;
            default: break;
        }
        // Surfaces without a layer fall to the mud scale, which changes nothing, as their drag is
        // 0.
        if (truck) {
            scale = section.m_surfaceType == Surface::Sand   ? truck->m_sandDragScale
                    : section.m_surfaceType == Surface::Snow ? truck->m_snowDragScale
                                                             : truck->m_mudDragScale;
        }
        for (size_t i = 0; i < 2; ++i) {
            // With a drag of 4 and a scale of 0.5, the first effector keeps 4 and the player's
            // gets 2.
            slot.drag[i]->m_linearDrag = drag * (i == 1 ? scale : 1);
            slot.drag[i]->m_angularDrag = angularDrag * (i == 1 ? scale : 1);
        }
        slot.ground[1]->SetMaterial(SurfaceMaterial(section.m_surfaceType, true));  // its grip is another now
    }
}
