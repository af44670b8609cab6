// Nothing in the game uses this yet: for an editor that shows records.
#pragma once

#include <string>
#include <utility>
#include <vector>

#include "engine/base/Maths.h"
#include "engine/base/Numbers.h"
#include "engine/base/Types.h"

// What a record can tell an editor about its members, listed beside its fields:
//
//   ATTRIBUTES({"m_lap", MinMaxAttribute(1, 9, 0)}, {"m_prize", VisibleDependingOnAttribute{"m_hasPrize"}})
//
// The editor asks by name:
//
//   const auto* range = record.FindAttribute<MinMaxAttribute>("m_lap");

// --- When a field is shown

struct VisibleDependingOnAttribute {  // while the other member, as a text, is one of these
    std::string member;
    std::vector<std::string> values{"true"};
};
struct ConditionalHideAttribute {
    std::string ConditionalSourceField;
    bool HideInInspector = false;  // or only greyed out
};
struct ExposePropertyAttribute {};  // said of a property

// --- How

struct CompactAttribute {
    Vec2 Offset{0};
};
struct LabelAttribute {};
struct ListAttribute {};
struct MaskEnumAttribute {  // a whole number whose bits are an enumeration's members
    MEMBER_ENUM(DisplayFormat, ShowAsDropDown, ShowAsBoolList)

    explicit MaskEnumAttribute(const EnumType& type, DisplayFormat displayType = DisplayFormat::ShowAsDropDown)
        : m_type(&type), m_format(displayType) {}
    const EnumType* m_type;
    DisplayFormat m_format;
};

// --- What it may hold

struct MinMaxAttribute {
    MinMaxAttribute(float min, float max, int32_t decimalPoints)
        : Min(ToInt(min)), Max(ToInt(max)), DecimalPoints(decimalPoints) {}
    int32_t Min, Max;  // without their fractions
    int32_t DecimalPoints;
};
struct SelectFromDirectoryAttribute {  // a file's name
    std::string Directory, Extension;
};

// Of the types that are registered by name: those that carry an attribute themselves, as in
// ATTRIBUTES({"", Spawnable()}).
class LimitToAttribute {
public:
    explicit LimitToAttribute(const std::type_info& attribute) : m_attribute(&attribute) {}
    std::vector<const Type*> ValidTypes() const;

private:
    const std::type_info* m_attribute;
};

ENUM(LimitToTypeListOptions, SpecifiedOnly, SpecifiedAndDerived)
class LimitToTypeList {
public:
    LimitToTypeList(LimitToTypeListOptions options, std::vector<const Type*> validTypes)
        : m_options(options), m_typeList(std::move(validTypes)) {}
    std::vector<const Type*> ValidTypes() const;

private:
    LimitToTypeListOptions m_options;
    std::vector<const Type*> m_typeList;
};
