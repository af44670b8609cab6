/*
 * Makes one table of functions per C++ type, so that code holding only a void* can read, write,
 * count, grow and step into a value. TypeOf<T>() builds the table on first use through Make, which
 * takes the first branch that fits: scalar, text form, ref, list, map, optional, shared pointer,
 * and record for what is left. Containers and records store a function that yields the inner
 * table, and callers go down level by level through item and element. Nothing checks the void*: it
 * must point to a live T of the table's own type.
 */
#pragma once

// The descriptor of each kind of C++ type. Included by Types.h only.

namespace types {

template <class T>
struct IsRef : std::false_type {};
template <class T>
struct IsRef<Ref<T>> : std::true_type {
    using Target = T;
};

// data() demands items that lie in memory one by one. std::vector<bool> has none and so is no list
// here; its bits could not be handed out by address. std::string would fit and is excluded by
// name.
template <class T>
concept ListLike = requires(T list) {
    typename T::value_type;
    list.size();
    list[0];
    list.data();
}
&&!std::is_same_v<T, std::string>;

template <class T>
concept ResizableList = ListLike<T> && requires(T list) {
    list.resize(size_t(1));
};

// A vector of pairs fits this too. Make asks ListLike first, so it becomes a list.
template <class T>
concept MapLike = requires(T map) {
    map.begin()->first;
    map.begin()->second;
};

template <class T>
struct IsOptional : std::false_type {};
template <class T>
struct IsOptional<std::optional<T>> : std::true_type {};
template <class T>
struct IsShared : std::false_type {};
template <class T>
struct IsShared<std::shared_ptr<T>> : std::true_type {};

Value ReadInt(int64_t number, size_t size, bool isSigned);
// The bounds differ in type so that one pair can hold both the lowest int64_t and the highest
// uint64_t.
int64_t WriteInt(const Value& value, int64_t low, uint64_t high);  // throws when it doesn't fit
int32_t WriteEnum(const EnumType& type, const Value& value);       // by name or number
double WriteFloat(const Value& value);
bool WriteBool(const Value& value);
std::string WriteText(const Value& value);
std::string FormatScalar(const Value& value);  // as a template writes it: "true", "0.5", "Gas"

template <class T>
concept Scalar = std::is_arithmetic_v<T> || NamedEnum<T> || std::is_same_v<T, std::string> || std::is_same_v<T, Value>;

template <Scalar T>
Value ReadScalar(const void* at) {
    const T& value = *static_cast<const T*>(at);
    // To C++ a bool is integral as well; without the exception true would be read as a number.
    if constexpr (std::is_integral_v<T> && !std::is_same_v<T, bool>) {
        return ReadInt(static_cast<int64_t>(value), sizeof(T), std::is_signed_v<T>);
    } else {
        return Value(value);
    }
}

// The target is assigned after the conversion has returned, so a TypeError leaves the old value
// standing.
template <Scalar T>
void WriteScalar(void* at, const Value& value) {
    T& target = *static_cast<T*>(at);
    if constexpr (std::is_same_v<T, bool>) {
        target = WriteBool(value);
    } else if constexpr (std::is_integral_v<T>) {
        using Limits = std::numeric_limits<T>;
        // A uint8_t passes 0 and 255 as bounds, an int8_t -128 and 127. So 300 for a uint8_t
        // throws in WriteInt before the cast could cut it down to 44.
        target =
            static_cast<T>(WriteInt(value, static_cast<int64_t>(Limits::min()), static_cast<uint64_t>(Limits::max())));
    } else if constexpr (std::is_floating_point_v<T>) {
        target = static_cast<T>(WriteFloat(value));
    } else if constexpr (NamedEnum<T>) {
        target = static_cast<T>(WriteEnum(EnumTypeOf(T{}), value));
    } else if constexpr (std::is_same_v<T, std::string>) {
        target = WriteText(value);
    } else {
        // A field that is itself a Value takes whatever comes, lists and maps included.
        target = value;
    }
}

template <class K>
std::string KeyToText(const K& key) {
    if constexpr (NamedEnum<K>)
        return EnumName(key);
    else if constexpr (std::is_integral_v<K>)
        return std::to_string(key);
    else if constexpr (HasTextForm<K>)
        return TextForm<K>::Format(key);
    else
        return std::string(key);
}

// Keys other than strings go through the write of their own type, so text that the type refuses
// leaves as a TypeError. Through insert it reaches PlaceIn in UnknownWords.cpp, which counts on
// that.
template <class K>
K KeyFromText(std::string_view text) {
    if constexpr (std::is_same_v<K, std::string>) {
        return std::string(text);
    } else {
        K key{};
        TypeOf<K>().write(&key, Value(text));
        return key;
    }
}

// Functions that don't belong to a kind stay null, so look at `kind` before calling one. The order
// of the branches decides for types that fit several: one with a TextForm stays Plain even if it
// also looks like a list or has FIELDS.
template <class T>
Type Make() {
    Type type;
    type.name = TypeName<T>();
    type.size = sizeof(T);
    if constexpr (std::is_copy_assignable_v<T>) {
        type.copy = [](void* to, const void* from) { *static_cast<T*>(to) = *static_cast<const T*>(from); };
    }

    if constexpr (Scalar<T>) {
        if constexpr (NamedEnum<T>) type.enumeration = &EnumTypeOf(T{});
        type.read = &ReadScalar<T>;
        type.write = &WriteScalar<T>;
        type.format = [](const void* at) { return FormatScalar(ReadScalar<T>(at)); };
        type.parse = [](void* at, std::string_view text) { WriteScalar<T>(at, Value(text)); };
    } else if constexpr (HasTextForm<T>) {
        type.format = [](const void* at) -> std::string { return TextForm<T>::Format(*static_cast<const T*>(at)); };
        type.parse = [](void* at, std::string_view text) { *static_cast<T*>(at) = TextForm<T>::Parse(text); };
        // Read and Write of a TextForm are looked for separately. Where one is missing, the value
        // travels as the text that Format gives and Parse takes back.
        type.read = [](const void* at) -> Value {
            if constexpr (requires(const T& t) { TextForm<T>::Read(t); }) {
                return TextForm<T>::Read(*static_cast<const T*>(at));
            } else {
                return Value(std::string(TextForm<T>::Format(*static_cast<const T*>(at))));
            }
        };
        type.write = [](void* at, const Value& value) {
            if constexpr (requires { TextForm<T>::Write(value); }) {
                *static_cast<T*>(at) = TextForm<T>::Write(value);
            } else {
                *static_cast<T*>(at) = TextForm<T>::Parse(WriteText(value));
            }
        };
    } else if constexpr (IsRef<T>::value) {
        using Target = typename IsRef<T>::Target;
        type.kind = Type::Kind::Ref;
        type.target = [](const void* at) -> Tracked* {
            Target* target = static_cast<const T*>(at)->Get();
            // A target class that doesn't derive from Tracked, such as an interface, needs the
            // cast at run time, which gives null when the object behind it is not Tracked.
            if constexpr (std::is_base_of_v<Tracked, Target>)
                return target;
            else
                return dynamic_cast<Tracked*>(target);
        };
        type.point = [](void* at, Tracked* target) {
            auto* fitting = dynamic_cast<Target*>(target);
            // A null target also gives a null cast, but it passes this check and empties the
            // reference. An object of another class leaves the reference as it was.
            if (target && !fitting) return false;
            *static_cast<T*>(at) = T(fitting);
            return true;
        };
    } else if constexpr (ListLike<T>) {
        using Item = typename T::value_type;
        type.kind = Type::Kind::List;
        // The function is stored, not called. That way a record can hold a list of itself: neither
        // table has to be finished before the other.
        type.element = &TypeOf<Item>;
        type.count = [](const void* at) { return static_cast<const T*>(at)->size(); };
        // The index is not checked and must be below count. Resizing a vector may move its items,
        // so addresses taken before it no longer hold.
        type.item = [](void* at, size_t index) -> void* { return &(*static_cast<T*>(at))[index]; };
        type.resize = [](void* at, size_t count) {
            if constexpr (ResizableList<T>) {
                static_cast<T*>(at)->resize(count);
            } else if (count != static_cast<T*>(at)->size()) {
                throw TypeError("needs exactly " + std::to_string(static_cast<T*>(at)->size()) + " items");
            }
        };
    } else if constexpr (MapLike<T>) {
        using Key = std::remove_const_t<std::remove_reference_t<decltype(std::declval<T>().begin()->first)>>;
        using Item = std::remove_reference_t<decltype(std::declval<T>().begin()->second)>;
        type.kind = Type::Kind::Map;
        type.element = &TypeOf<Item>;
        type.count = [](const void* at) -> size_t {
            const T& map = *static_cast<const T*>(at);
            return static_cast<size_t>(std::distance(map.begin(), map.end()));
        };
        // Walks from the beginning on every call. In a std::map item 100 costs 100 steps, so going
        // through a large one by index gets slow; keyAt does the same.
        type.item = [](void* at, size_t index) -> void* {
            return &std::next(static_cast<T*>(at)->begin(), static_cast<std::ptrdiff_t>(index))->second;
        };
        type.keyAt = [](const void* at, size_t index) {
            return KeyToText(std::next(static_cast<const T*>(at)->begin(), static_cast<std::ptrdiff_t>(index))->first);
        };
        type.insert = [](void* at, std::string_view key) -> void* {
            // A new key gets a default item, a known one gives the item it already has, so a
            // repeated key writes over the first.
            return &(*static_cast<T*>(at))[KeyFromText<Key>(key)];
        };
        // Whatever the count, the map is emptied. It grows through insert alone.
        type.resize = [](void* at, size_t) { *static_cast<T*>(at) = T(); };
    } else if constexpr (IsOptional<T>::value) {
        type.kind = Type::Kind::Optional;
        type.element = &TypeOf<typename T::value_type>;
        type.count = [](const void* at) -> size_t { return static_cast<const T*>(at)->has_value(); };
        // There must be a value inside: when count gives 0, call resize with 1 first.
        type.item = [](void* at, size_t) -> void* { return &**static_cast<T*>(at); };
        // A count of 1 makes a fresh default value even where one stood, so nothing of the old
        // content is carried over.
        type.resize = [](void* at, size_t count) {
            if (count)
                static_cast<T*>(at)->emplace();
            else
                static_cast<T*>(at)->reset();
        };
    } else if constexpr (IsShared<T>::value) {
        using Item = typename T::element_type;
        type.kind = Type::Kind::Shared;
        type.element = &TypeOf<Item>;
        type.count = [](const void* at) -> size_t { return *static_cast<const T*>(at) != nullptr; };
        type.item = [](void* at, size_t) -> void* { return static_cast<T*>(at)->get(); };
        // Puts in a new object instead of changing the old one, so others who share the old one
        // don't see what is written next.
        type.resize = [](void* at, size_t count) {
            if constexpr (std::is_default_constructible_v<Item>) {
                *static_cast<T*>(at) = count ? std::make_shared<Item>() : nullptr;
            } else if (count) {
                throw TypeError("can't be made from data");
            }
        };
    } else {
        // Reached by every type that no branch above took; the build stops here if it has no
        // FIELDS either.
        static_assert(HasFields<T>, "give this type FIELDS or a TextForm");
        type.kind = Type::Kind::Record;
        type.record = &RecordTypeOf<T>;
    }
    return type;
}

}  // namespace types

// The static is made once and keeps its address for the whole run. Types are compared by that
// address, as in Value::AsRecord.
template <class T>
const Type& TypeOf() {
    static const Type type = types::Make<T>();
    return type;
}

// Made once in Types.cpp instead of in every file that has a record.
#define EACH_COMMON_TYPE(M) \
    M(bool)                 \
    M(int32_t)              \
    M(int64_t)              \
    M(float) M(double) M(std::string) M(Value) M(std::vector<float>) M(std::vector<int32_t>) M(std::vector<std::string>)
// Takes any number of arguments so that a type with commas in its name still passes as one. A type
// on the list must be instantiated in a .cpp, or linking fails.
#define MADE_ELSEWHERE(...) extern template const Type& TypeOf<__VA_ARGS__>();
EACH_COMMON_TYPE(MADE_ELSEWHERE)
