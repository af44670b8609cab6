#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "engine/base/ContentError.h"
#include "engine/base/Value.h"

struct Type;
template <class T>
const Type& TypeOf();

// JSON text into a Value and back. Whole numbers come as int64, others as
// double; maps keep the order of the text, and the last of two equal keys wins.
// Throws ContentError with the line.
Value ParseJson(std::string_view text);
// One of our own files: comments are allowed.
Value ParseContentJson(std::string_view text, const std::string& file);

// Compact, nulls included. Enumerations are written as their numbers, dates in
// ISO form, records by their fields, and numbers that JSON doesn't know as the
// texts "NaN" and "Infinity". Objects can't be written and become null.
std::string ToJson(const Value& value);

// A record from JSON: what the text lacks keeps its value, unknown keys are
// ignored. Throws ContentError with the line and the path of what doesn't fit.
void ReadJson(const Type& type, void* record, std::string_view text);
// Likewise from our own files: comments are allowed, but an unknown key or an
// empty required field is an error.
void ReadContentJson(const Type& type, void* record, std::string_view text, const std::string& file);

// For readers of their own: TypeErrors that `read` throws with a path like
// "axles[2].wheelRadius" come out as ContentErrors with the line of that place.
void WithLines(std::string_view text, const std::string& file, const std::function<void()>& read);
// Puts `place` in front of the path of TypeErrors thrown by `read`.
void Within(const std::string& place, const std::function<void()>& read);

template <class T>
T FromJson(std::string_view text) {
    T record{};
    ReadJson(TypeOf<T>(), &record, text);
    return record;
}
