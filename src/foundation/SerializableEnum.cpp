/*
 * Finds types and enumeration members by their stored names when first asked, and keeps the result
 * for later calls. SerializableAnyEnum relies on SerializableType for the type, then looks up its
 * member there. The setters change names and results together, so that both agree.
 */
#include "foundation/SerializableEnum.h"

#include "platform/core/VorlaSystem.h"
#include "platform/logging/VorlaLoggingController.h"

void LogUnknownMember(const std::string& name, const EnumType& type, const std::string& fallback) {
    VorlaLoggingController::LogError("Failed parsing <b>" + name + "</b> to <b>" + type.Name() +
                                     "</b>\nFalling back to <b>" + fallback + "</b>");
}

const Type* SerializableType::Type() const {
    if (m_type) return m_type;
    if (m_typeName.empty()) {
        throw TypeUnsetException("Cannot get the type of a SerializableType if the type is unset.");
    }
    try {
        // An unknown name gives null and isn't remembered, so the next call searches again.
        m_type = VorlaSystem::FindType(m_typeName);
    } catch (const std::runtime_error&) {
        return nullptr;
    }
    return m_type;
}

void SerializableType::SetType(const ::Type* type) {
    // Null clears the name too, after which Type throws.
    m_type = type;
    m_typeName = type ? type->name : std::string();
}

const EnumValue& SerializableAnyEnum::Enum() const {
    const ::Type* type = m_enumType.Type();
    if (!type || !type->enumeration) throw std::invalid_argument("'" + m_enumType.m_typeName + "' is no enumeration");
    // The name is looked up only while the kept value belongs to another enumeration.
    if (m_enum.type != type->enumeration) {
        const auto number = type->enumeration->NumberOf(m_enumStringName);
        if (!number) throw std::invalid_argument("'" + m_enumStringName + "' is no member of " + type->name);
        m_enum = EnumValue(type->enumeration, *number);
    }
    return m_enum;
}

void SerializableAnyEnum::SetEnum(EnumValue value, const ::Type& type) {
    m_enum = value;
    m_enumType.SetType(&type);
    // The value's own type must be set, since it supplies the name.
    m_enumStringName = value.type->TextOf(value.number);
}
