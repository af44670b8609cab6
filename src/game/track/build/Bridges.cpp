/*
 * Builds ravines and the plank bridges across them, then moves them to the sections that need
 * them. Build clones a set of slots or rows from the environment's models, Place puts one of them
 * at a section, and Rotate shifts their order, so that objects are reused instead of cloned again.
 * PlankBridges makes, hides and clears the planks, while the rope and crumble kinds decide which
 * sections they take, how many planks these need and how they lie. Relax and Activate work on rows
 * already laid.
 */
#include "game/track/build/Bridges.h"

#include <algorithm>
#include <cmath>

#include "engine/physics/Collider.h"
#include "engine/physics/Joint.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Layers.h"
#include "game/track/Environments.h"
#include "game/track/Level.h"
#include "game/track/obstacles/CrumbleBridgeSection.h"
#include "game/track/obstacles/RavineSection.h"
#include "game/track/obstacles/RopeBridgeSection.h"
#include "platform/logging/VorlaLoggingController.h"

namespace {

using BridgeType = LevelSection::BridgeType;

constexpr float k_shortestRopeBridge = 5;  // metres between the rims' anchors
constexpr float k_trucksReach = 5;         // metres before a rope bridge at which it gets loose
constexpr float k_stiffDrag = 5, k_looseDrag = 0.05f;

bool IsRavine(const LevelSection& section) { return section.m_type == LevelSection::LevelSectionType::Ravine; }

// Length of the slanting gap: 24 m of width with an offset of 7 make 25.
float SpanOf(const LevelSection& section) { return std::hypot(section.m_ravineWidth, section.m_ravineOffset); }

// A positive number moves that many entries from the front to the back, a negative one from the
// back to the front: a b c turns into b c a by 1 and into c a b by -1. It must not exceed the size
// of the list.
template <class T>
void RotateList(std::vector<T>& list, int by) {
    std::rotate(list.begin(), by > 0 ? list.begin() + by : list.end() + by, list.end());
}

}  // namespace

// Metres by which both ends of a bridge are moved inwards from the ravine's start and end. Without
// a model or its RavineSection it is 0.
float BridgeOffset(const Level& level) {
    const Object* ravine = LoadOfEnvironment<Object>(level.m_environmentType, "Ravine");
    const RavineSection* rim = ravine ? ravine->Find<RavineSection>() : nullptr;
    return rim ? rim->m_bridgeOffset : 0;
}

// --- Ravines

bool Ravines::Takes(const LevelSection& section) const { return IsRavine(section); }

void Ravines::Build() {
    const Object* model = LoadOfEnvironment<Object>(m_level.m_environmentType, "Ravine");
    if (!model)
        return m_level.GiveUp("No ravine tile found with name " + EnumName(m_level.m_environmentType) + "Ravine.");
    for (int i = 0; i < SlotCount(); ++i) {
        Slot& slot = m_slots.emplace_back();
        slot.near = &Clone(*model, {.position = Vec3(0)});
        slot.far = &Clone(*model, {.position = Vec3(0)});
        // The far rim is the same tile mirrored along x. Its gas sign is removed, and Place
        // switches only the near one.
        slot.far->SetLocalScale({-1, 1, 1});
        if (RavineSection* rim = slot.far->Find<RavineSection>(); rim && rim->m_gasSign)
            DestroyNow(rim->m_gasSign.Get());
        Object& death = Object::Create("RavineDeathTrigger");
        death.SetTag("RavineDeathTrigger");
        slot.death = &death.AddDisabled<EdgeCollider>();
        slot.death->SetTrigger(true);
        for (const Ref<Object>& rim : {slot.near, slot.far}) rim->SetTag("LevelAsset");
    }
    if (!IsStreamed()) PlaceFrom(0);
}

void Ravines::Unload() {
    for (const Slot& slot : m_slots) {
        DestroyNow(slot.near.Get());
        DestroyNow(slot.far.Get());
        if (slot.death) DestroyNow(&slot.death->GetObject());
    }
    m_slots.clear();
    PlaceAnew();
}

void Ravines::Rotate(int slots) { RotateList(m_slots, slots); }

void Ravines::Place(int at, int index) {
    constexpr float k_narrow = 0.3f;  // no room for the ground's end on the far side
    constexpr float k_hop = 3.5f;     // wheels roll over it at any speed
    const Slot& slot = m_slots[static_cast<size_t>(at)];
    const LevelSection& section = *m_level.FindSection(index);
    slot.near->SetPosition(section.m_startPos);
    slot.far->SetPosition(section.m_endPos);
    if (RavineSection* rim = slot.near->Find<RavineSection>()) {
        rim->SetSurfaceType(m_level.GetSurfaceTypeID(index - 1));
        // A gap that is open or has a crumbling bridge calls for speed, yet up to 3.5 m the sign
        // stays off.
        const bool wantsSpeed = section.m_bridgeType == BridgeType::Off || section.m_bridgeType == BridgeType::Crumble;
        if (rim->m_gasSign) rim->m_gasSign->SetActive(wantsSpeed && section.m_ravineWidth > k_hop);
    }
    if (RavineSection* rim = slot.far->Find<RavineSection>()) {
        rim->SetSurfaceType(section.m_ravineWidth < k_narrow ? -2 : m_level.GetSurfaceTypeID(index + 1));
    }

    // A platform leaves no way down.
    slot.death->SetEnabled(false);
    if (section.m_bridgeType == BridgeType::Platform) return;
    const float depth = section.m_bridgeType == BridgeType::Droopy && section.m_ravineWidth > 30 ? 20 : 10;
    Vec2 from = Vec2(section.m_startPos) - Vec2(0, depth), to = Vec2(section.m_endPos) - Vec2(0, depth);
    // Without a bridge the trigger is level, 10 m below the lower rim: rims at 0 and -4 put it at
    // -14. Under a bridge it slants along with the rims.
    if (section.m_bridgeType == BridgeType::Off) from.y = to.y = std::min(from.y, to.y);
    slot.death->SetPoints({from, to});
    slot.death->SetEnabled(true);
}

// --- Bridges of planks

template <class Plank>
void PlankBridges<Plank>::Build() {
    const Object* model = FindModel();
    if (!model) return;
    int planks = 0;
    // Each row gets as many planks as the most demanding section needs, so that any row can serve
    // any section. Lay wakes the ones it uses and the rest stay inactive.
    for (const int section : m_sections) planks = std::max(planks, PlanksFor(*m_level.FindSection(section)));
    for (int i = 0; i < SlotCount(); ++i) {
        Row& row = m_rows.emplace_back();
        for (size_t lane = 0; lane < 2; ++lane) {
            for (int plank = 0; plank < planks; ++plank) {
                Object& made = Clone(*model, {.position = Vec3(0)});
                made.SetTag("LevelAsset");
                // Lane 0 is the player's and lane 1 the opponent's; the other methods rely on this
                // order.
                made.SetLayerOfTree(LayerNumber(lane == 0 ? "Player Only" : "Opponent Only"));
                made.SetActive(false);
                row.lanes[lane].push_back(made.Find<Plank>());
            }
            // Needs the complete lane, because a rope plank is joined to the one after it.
            Join(row.lanes[lane]);
        }
    }
    if (!IsStreamed()) PlaceFrom(0);
    m_level.UpdatePerTruckCrumbleValues();
}

template <class Plank>
void PlankBridges<Plank>::Unload() {
    for (const Row& row : m_rows) {
        for (const Planks& planks : row.lanes) {
            for (const Ref<Plank>& plank : planks) {
                if (plank) DestroyNow(&plank->GetObject());
            }
        }
    }
    m_rows.clear();
    PlaceAnew();
}

template <class Plank>
void PlankBridges<Plank>::Restart() {
    // Lays each placed row again at the section it already has. All planks go inactive first,
    // because Lay only wakes those it needs and doesn't touch the spares.
    for (const Row& row : m_rows) {
        if (row.section < 0) continue;
        for (size_t lane = 0; lane < 2; ++lane) {
            for (const Ref<Plank>& plank : row.lanes[lane]) plank->GetObject().SetActive(false);
            Lay(row.lanes[lane], *m_level.FindSection(row.section),
                lane == 0 ? Level::m_playerOffset.z : -Level::m_playerOffset.z);
        }
    }
}

template <class Plank>
void PlankBridges<Plank>::Place(int at, int section) {
    if (m_rows.empty()) return;  // there is no plank
    Row& row = m_rows[static_cast<size_t>(at)];
    row.section = section;
    for (size_t lane = 0; lane < 2; ++lane) {
        for (const Ref<Plank>& plank : row.lanes[lane]) plank->GetObject().SetActive(false);
        Lay(row.lanes[lane], *m_level.FindSection(section),
            lane == 0 ? Level::m_playerOffset.z : -Level::m_playerOffset.z);
    }
}

template <class Plank>
void PlankBridges<Plank>::Rotate(int slots) {
    if (!m_rows.empty()) RotateList(m_rows, slots);
}

template class PlankBridges<RopeBridgeSection>;
template class PlankBridges<CrumbleBridgeSection>;

// --- Rope bridges

int RopeBridges::PlanksFor(const LevelSection& section) const {
    // Half as many again as there are metres, 36 for 24 m, which makes room for planks set closer
    // than a metre and for the two hidden anchors.
    return static_cast<int>(std::ceil(SpanOf(section) * 1.5f));
}

bool RopeBridges::Takes(const LevelSection& section) const {
    const bool isRope = section.m_bridgeType == BridgeType::Taut || section.m_bridgeType == BridgeType::Slack ||
                        section.m_bridgeType == BridgeType::Droopy;
    return IsRavine(section) && isRope && PlanksFor(section) >= 4;
}

Object* RopeBridges::FindModel() const {
    const std::string name = EnumName(m_level.m_environmentType);
    Object* model = LoadOfEnvironment<Object>(m_level.m_environmentType, "BridgeSection");
    if (!model) {
        VorlaLoggingController::LogWarning("No bridge section found with name " + name + "BridgeSection.");
        return nullptr;
    }
    if (model->Find<RopeBridgeSection>() && model->Find<Body>() && model->Find<Collider>() && model->Find<HingeJoint>())
        return model;
    VorlaLoggingController::LogWarning("Bridge section with name " + name +
                                       "BridgeSection requires a 2D rigid body and a hinge joint.");
    return nullptr;
}

void RopeBridges::Join(Planks& planks) const {
    // Links the whole lane, spares included. Lay then switches off the hinge at which a shorter
    // bridge ends.
    for (size_t i = 0; i + 1 < planks.size(); ++i)
        planks[i]->m_hingeJoint->SetConnected(planks[i + 1]->m_rigidbody.Get());
}

void RopeBridges::Lay(const Planks& planks, const LevelSection& section, float z) const {
    const float offset = BridgeOffset(m_level);
    const Vec2 start = Vec2(section.m_startPos) + Vec2(offset, 0), end = Vec2(section.m_endPos) - Vec2(offset, 0);
    const float length = std::hypot(end.x - start.x, end.y - start.y);
    if (length < k_shortestRopeBridge) return;

    // Closer planks are more planks, and the chain hangs deeper.
    const float spacing = section.m_bridgeType == BridgeType::Slack    ? 0.95f
                          : section.m_bridgeType == BridgeType::Droopy ? 0.9f
                                                                       : 1;
    const Vec2 along = (end - start) / length;
    const float angle = std::atan2(along.y, along.x) * k_degrees;
    // Planks 1 to middle + 2 spread evenly between points half a metre inside both ends, and the
    // anchors, 0 and last, lie outside them. Over 10 m a taut bridge gets middle = 8, last = 11
    // and ten planks 1 m apart; a slack one gets middle = 9, last = 12 and eleven planks 0.9 m
    // apart.
    const auto middle = static_cast<size_t>(std::ceil((length - 1 - spacing) / spacing));
    const size_t last = std::min(middle + 3, planks.size() - 1);
    for (size_t i = 0; i <= last; ++i) {
        const bool isAnchor = i == 0 || i == last;
        const float way = 0.5f + static_cast<float>(i - 1) * (length - 1) / static_cast<float>(middle + 1);
        const Vec2 at = i == 0 ? start - Vec2(0.5f, 0) : i == last ? end + Vec2(0.5f, 0) : start + along * way;
        RopeBridgeSection& plank = *planks[i];
        Body& body = *plank.m_rigidbody;
        // Anchors are kinematic, unseen and not solid: they just hold the chain's ends. Each of
        // these settings is written for both cases, since an anchor of one bridge may be a middle
        // plank when the row is laid elsewhere.
        body.SetKinematic(isAnchor);
        body.SetDrag(k_stiffDrag);
        body.SetAngularDrag(k_stiffDrag);
        plank.m_collider->SetEnabled(!isAnchor);
        for (Renderer* renderer : plank.GetObject().FindAllInChildren<Renderer>(Inactive::Include))
            renderer->SetEnabled(!isAnchor);
        plank.GetObject().SetPose(Vec3(at, z), FromEuler({0, 0, isAnchor ? 0 : angle}));
        plank.GetObject().SetActive(true);
    }
    // The last plank's hinge stays off, as its partner, if it has one, is a spare outside this
    // bridge.
    for (size_t i = 0; i <= last; ++i) planks[i]->m_hingeJoint->SetEnabled(i < last);  // when all lie in place
}

void RopeBridges::Relax() {
    // Each lane is loosened by its own truck, within 5 m of the ravine on either side: between x =
    // 95 and 129 for a ravine from 100 to 124.
    const std::array<float, 2> trucks{m_level.m_playerPosition, m_level.m_opponentPosition};
    for (const Row& row : Rows()) {
        const LevelSection* section = m_level.FindSection(row.section);
        if (!section) continue;
        for (size_t lane = 0; lane < 2; ++lane) {
            const bool isNear = section->m_startPos.x - trucks[lane] < k_trucksReach &&
                                trucks[lane] - section->m_endPos.x < k_trucksReach;
            // The first plank's drag tells whether the lane is still stiff: it is 5 after Lay and
            // 0.05 once loosened. So this happens once for each laying.
            if (!isNear || row.lanes[lane].front()->m_rigidbody->Drag() <= 1) continue;
            for (const Ref<RopeBridgeSection>& plank : row.lanes[lane]) {
                plank->m_rigidbody->SetDrag(k_looseDrag);
                plank->m_rigidbody->SetAngularDrag(k_looseDrag);
            }
        }
    }
}

// --- Crumble bridges

bool CrumbleBridges::Takes(const LevelSection& section) const {
    return IsRavine(section) && section.m_bridgeType == BridgeType::Crumble;
}

int CrumbleBridges::PlanksFor(const LevelSection& section) const {
    return static_cast<int>(std::ceil(SpanOf(section)));
}

Object* CrumbleBridges::FindModel() const {
    const std::string name = EnumName(m_level.m_environmentType) + "BridgeCrumble";
    Object* model = LoadOfEnvironment<Object>(m_level.m_environmentType, "BridgeCrumble");
    if (!model) {
        VorlaLoggingController::LogWarning("No crumble section found with name " + name + ".");
        return nullptr;
    }
    if (model->Find<CrumbleBridgeSection>() && model->Find<Body>() && model->Find<Collider>()) return model;
    VorlaLoggingController::LogWarning("Crumble section with name " + name +
                                       " is missing one or more required components.");
    return nullptr;
}

void CrumbleBridges::Lay(const Planks& planks, const LevelSection& section, float z) const {
    constexpr float k_ends = 0.2f, k_plank = 1.2f;  // metres
    const float offset = BridgeOffset(m_level);
    const float from = section.m_startPos.x + offset, width = section.m_endPos.x - offset - from;
    // From 2 m on at least one plank fits, as (2 - 0.2) / 1.2 is 1.5, so a row that has planks
    // never divides by a count of 0 below.
    if (width < 2) return;
    const float slope = section.HeightChange() / width;
    // Takes as many planks of 1.2 m as fit and stretches their spacing over the width. For 20 m
    // that is 16.5, so 16 planks, 1.2375 m apart, the first centred at 0.7 m and the last at about
    // 19.26 m.
    const auto count = std::min(static_cast<size_t>((width - k_ends) / k_plank), planks.size());
    const float spacing = (width - k_ends) / static_cast<float>(count);
    for (size_t i = 0; i < count; ++i) {
        const float way = 0.7f + static_cast<float>(i) * spacing;
        CrumbleBridgeSection& plank = *planks[i];
        plank.GetObject().SetPose({from + way, section.m_startPos.y + slope * way, z}, Quat(1, 0, 0, 0));
        plank.GetObject().SetActive(true);
        // Set at each laying, because the row may have served a ravine with another delay.
        plank.m_crumbleDelay = section.m_crumbleDelay;
        plank.SetEnabled(true);
        plank.ResetCrumbleBridge();
    }
}

// Seen by the player, solid for the truck of its lane. What falls goes on falling.
void CrumbleBridges::Activate(const Level::Window& ofPlayer, const Level::Window& ofGhost) const {
    for (const Row& row : Rows()) {
        for (size_t lane = 0; lane < 2; ++lane) {
            for (const Ref<CrumbleBridgeSection>& plank : row.lanes[lane]) {
                if (!plank->GetObject().IsActive()) continue;
                const float x = plank->GetObject().Position().x;
                // A plank that is primed or has crumbled stays solid and enabled outside the
                // windows until it reports itself disabled; otherwise its fall would stop halfway
                // once the truck has moved on.
                const bool isFalling = (plank->IsPrimed() || plank->HasCrumbled()) && !plank->IsDisabled();
                const bool isSolid = isFalling || (lane == 0 ? ofPlayer : ofGhost).Has(x);
                // Both lanes are drawn by the player's window, while lane 1 is solid by the
                // ghost's, so a plank there can be solid and unseen.
                plank->EnableRendering(ofPlayer.Has(x));
                plank->EnablePhysics(isSolid, false);
                plank->SetEnabled(isSolid);
            }
        }
    }
}
