/*
 * Puts clones of stored templates into the world and empties the resource cache. Two components do
 * the cloning for scenes, by default on waking: TemplateInstantiator for a list of templates,
 * TemplateInstance for a single one, each guarded against running twice. TemplateUtils and
 * PoolUtils do it when called. All of them load through LoadResource, which gives null for a miss
 * without logging, so each decides for itself whether to report it.
 */
#include "foundation/ResourceManager.h"

#include "platform/logging/VorlaLoggingController.h"

COMPONENT(TemplateInstantiator)
COMPONENT(TemplateInstance)

void ResourceManager::ClearCache(bool unloadUnusedAssets) {
    // The cache goes first: its entries can hold shared handles, which would still own their
    // resources when the store is told to unload.
    m_cachedItems->clear();
    if (unloadUnusedAssets) World::Current().Service<ResourceStore>().UnloadUnused();
}

void ResourceManager::LogMissingOriginal() {
    VorlaLoggingController::LogError("Cannot create a clone of an instance if the original is null!");
}

// --- TemplateInstantiator

void TemplateInstantiator::OnWake() {
    if (m_instantiateOnWake) Instantiate();
    EnumeratedBehaviour::OnWake();  // only now, or it would be its own twin
}

bool TemplateInstantiator::HasTwin() const {
    for (const TemplateInstantiator* other : AllInstances()) {
        // Two objects without a parent count as having the same one, so at the top the name alone
        // decides.
        if (other != this && !other->IsGone() && other->GetObject().Name() == GetObject().Name() &&
            other->GetObject().Parent() == GetObject().Parent()) {
            return true;
        }
    }
    return false;
}

void TemplateInstantiator::Instantiate() {
    // Set before the work, so a second call returns at once whatever came of the first.
    if (std::exchange(m_instantiated, true)) return;
    if (m_destroyIfAlreadyExists && HasTwin()) {
        Destroy(this);
        return;
    }
    if (m_destroyObjectIfAlreadyExists && HasTwin()) {
        Destroy(&GetObject());
        return;
    }

    Object& self = GetObject();
    for (const std::string& path : m_templates) {
        // A template that can't be loaded is skipped further down without a log, and the rest
        // still follow.
        if (path.empty() || self.FindChild(path)) continue;
        const Object* stored = ResourceManager::LoadResource<Object>(path);
        if (stored)
            Clone(*stored,
                  {.parent = &self, .position = self.Position(), .rotation = self.Rotation(), .name = stored->Name()});
    }
    GetWorld().Service<ResourceStore>().UnloadUnused();
    if (m_keepAcrossScenes && !self.Parent()) GetWorld().KeepAcrossScenes(self);
}

// --- TemplateInstance

void TemplateInstance::OnWake() {
    if (m_spawnOnWake) Bake();
}

void TemplateInstance::Bake() {
    if (!IsEnabled() || m_template.empty()) return;
    // Switched off, and its path emptied, before cloning, so another Bake returns above. A
    // template that turns out to be missing isn't tried again either.
    SetEnabled(false);
    const Object* stored = ResourceManager::LoadResource<Object>(std::exchange(m_template, {}));
    if (!stored) return;
    Object& clone = Clone(*stored, {.parent = &GetObject()});  // keeps its own scale
    clone.SetLocalPosition(Vec3(0));
    clone.SetLocalAngles(m_localRotation);
    // Reaches inner instances that don't spawn on wake. Those that have already baked return at
    // their own guard.
    for (TemplateInstance* inner : clone.FindAllInChildren<TemplateInstance>()) inner->Bake();
}

// --- TemplateUtils, PoolUtils

Object* TemplateUtils::InstantiateTemplate(const std::string& templateName, Object* parent) {
    // An empty name gives null without a log; one that can't be loaded gives null with an error.
    if (templateName.empty()) return nullptr;
    const Object* stored = ResourceManager::LoadResource<Object>(templateName);
    if (!stored) {
        VorlaLoggingController::LogError("TemplateUtils::InstantiateTemplate - Could not load template resource " +
                                         templateName);
        return nullptr;
    }
    Object& clone = Clone(*stored, {.parent = parent, .name = stored->Name()});
    clone.SetLocalPosition(Vec3(0));
    clone.SetLocalRotation(Quat(1, 0, 0, 0));
    return &clone;
}

std::vector<Object*> PoolUtils::CreatePool(const std::string& templateName, int poolSize, Object* parent) {
    const auto fail = [](const std::string& reason) {
        VorlaLoggingController::LogError("PoolUtils::CreatePool - " + reason);
        return std::vector<Object*>();
    };
    if (templateName.empty()) return fail("Null template name supplied.");
    if (poolSize <= 0) return fail("Zero pool size supplied.");
    // Loaded once for all clones, so a missing template fails before the first is made.
    const Object* stored = ResourceManager::LoadResource<Object>(templateName);
    if (!stored) return fail("Could not load template resource " + templateName);

    std::vector<Object*> pool;
    for (int i = 0; i < poolSize; ++i) {
        Object& clone = Clone(*stored, {.position = Vec3(0), .name = stored->Name() + std::to_string(i)});
        clone.SetParent(parent);
        clone.SetActive(false);
        // Plain pointers: the pool doesn't own its clones.
        pool.push_back(&clone);
    }
    return pool;
}
