/*
 * Fills the fields of the main object's components from a JSON file, matching sections to
 * component types and keys to fields through their type records. A mistake throws and ends the
 * reading, and what was written before it stays.
 */
#include "game/shell/Tuning.h"

#include "engine/base/Json.h"
#include "engine/scene/Component.h"
#include "engine/scene/Object.h"
#include "engine/scene/Resources.h"

namespace {

void Read(Component& component, const Value& numbers) {
    if (!numbers.IsMap()) throw TypeError("must be an object with the component's fields");
    for (const auto& [key, value] : *numbers.Map()) {
        const Field* field = component.GetType().record->FindField(key);
        if (!field) throw TypeError(key, "no such field in " + component.GetType().name);
        Within(key, [&] {
            // Checked before the write, so a value with an unknown key inside leaves its field as
            // it was.
            RefuseUnknownKeys(field->type(), value);
            WriteValue(field->type(), field->In(static_cast<void*>(&component)), value);
        });
    }
}

}  // namespace

void ReadTuning(Object& game, const std::string& path) {
    const std::string file = path.empty() ? FindAssetFile("data/economy", ".json") : path;
    const std::string text = ReadText(file);
    const Value content = ParseContentJson(text, file);

    WithLines(text, file, [&] {
        for (const auto& [section, numbers] : *content.Map()) {
            // Skipped ahead of the lookup, which throws for a name that no component type has.
            if (section.starts_with("remote")) continue;  // platform/analytics/RemoteConfiguration.h
            const ComponentType* type = ComponentType::Find(section);
            if (!type) throw TypeError(section, "there is no such component");
            // A known type that this object lacks is passed over quietly, so a part of the game
            // can read the full file.
            for (Component* component : game.Components()) {
                if (&component->GetType() == type) Within(section, [&] { Read(*component, numbers); });
            }
        }
    });
}
