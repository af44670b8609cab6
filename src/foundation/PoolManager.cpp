/*
 * Lends out effects by their place in the scene: an item is available while it is a child of its
 * pool's object. GetItem picks one there, and ReturnItem hangs it back, either when asked or when
 * the time set by ReturnAfter has passed.
 */
#include "foundation/PoolManager.h"

#include "platform/logging/VorlaLoggingController.h"

COMPONENT(PoolItem)
COMPONENT(Pool)
COMPONENT(PoolManager)

void PoolItem::ReturnAfter(float duration) {
    m_autoReturn = true;
    m_returnTime = GetWorld().Time().game + duration;
}

void PoolItem::Return() {
    if (PoolManager* manager = PoolManager::Current()) manager->ReturnItem(*this);
}

void PoolItem::OnFrame() {
    if (m_autoReturn && GetWorld().Time().game > m_returnTime) Return();
}

void PoolManager::OnStart() {
    // The place in this list is the PoolType, so inactive pools count too; leaving one out would
    // shift those after it.
    for (Pool* pool : GetObject().FindAllInChildren<Pool>(Inactive::Include)) m_pools.push_back(pool);
}

Pool* PoolManager::PoolOf(PoolItem::PoolType itemType) const {
    const auto index = static_cast<size_t>(itemType);  // None becomes far too large
    if (index < m_pools.size() && m_pools[index]) return m_pools[index].Get();
    VorlaLoggingController::LogError("No pool found for item type: " + EnumName(itemType));
    return nullptr;
}

PoolItem* PoolManager::GetItem(PoolItem::PoolType itemType) {
    const Pool* pool = PoolOf(itemType);
    if (!pool) return nullptr;
    const std::vector<Object*>& items = pool->GetObject().Children();
    // More than one child means that something besides the template is there; the last is taken.
    if (items.size() > 1) return items.back()->Find<PoolItem>();
    if (items.empty()) return nullptr;
    VorlaLoggingController::LogWarning("The pool " + EnumName(itemType) +
                                       " is empty; cloning a new object from its template");
    return Clone(*items.front(), {.position = items.front()->Position()}).Find<PoolItem>();
}

void PoolManager::ReturnItem(PoolItem& item) {
    const Pool* pool = PoolOf(item.m_type);
    // An item already in its pool is left alone, so returning twice does no harm.
    if (!pool || item.GetObject().Parent() == &pool->GetObject()) return;
    // Otherwise the old return time would send it back as soon as it is next in use.
    item.Reset();
    item.GetObject().SetParent(&pool->GetObject());
}
