/*
 * Lists the types that a field may hold by taking all registered ones and striking out those that
 * don't fit, by attribute or by base type.
 */
#include "foundation/InspectorAttributes.h"

#include <algorithm>

#include "platform/core/VorlaSystem.h"

// Both look when they are asked: while the tables are made, some types aren't registered yet.

std::vector<const Type*> LimitToAttribute::ValidTypes() const {
    std::vector<const Type*> types = VorlaSystem::GetTypes();
    // Types without a record go first, since there is nothing to call for them.
    std::erase_if(types,
                  [&](const Type* type) { return !type->record || !type->record().FindAttribute({}, *m_attribute); });
    return types;
}

std::vector<const Type*> LimitToTypeList::ValidTypes() const {
    if (m_options == LimitToTypeListOptions::SpecifiedOnly) return m_typeList;
    std::vector<const Type*> types = VorlaSystem::GetTypes();
    // One fitting base is enough. An empty list leaves no type at all.
    std::erase_if(types, [&](const Type* type) {
        return std::ranges::none_of(m_typeList,
                                    [&](const Type* base) { return VorlaSystem::IsAssignableFrom(*base, *type); });
    });
    return types;
}
