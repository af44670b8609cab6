#pragma once

#include <any>
#include <bit>
#include <functional>
#include <limits>
#include <memory>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/ForEach.h"
#include "engine/base/Value.h"

// One table for every type. Templates, saves, messages, copies, the debug
// panel and the automation server all ask what is in a record; FIELDS answers
// once, where the record is declared. Only what is listed can be reached.
//
//   struct Axle {
//       float m_wheelRadius = 0.5f;
//       FIELDS(m_wheelRadius)
//   };
//   class TruckController : public Component {
//       FIELDS_AFTER(Component, m_forwardSpeed, m_axles)
//       METHODS(OnRaceButton)          // callable by name: no argument or one
//       PROPERTIES(RaceTime)           // getters, readable by name
//       MARKS({"m_button", FieldMark::Required})
//       ATTRIBUTES({"m_forwardSpeed", MinMaxAttribute(0, 40, 1)})  // for editors: foundation/InspectorAttributes.h
//   };
#define FIELDS(...)                                                     \
    template <class Self>                                               \
    static void VisitFields([[maybe_unused]] RecordBuilder<Self>& to) { \
        to.StartOwnFields();                                            \
        FOR_EACH(FIELDS_ENTRY, __VA_ARGS__)                             \
    }
#define FIELDS_AFTER(Base, ...)                        \
    template <class Self>                              \
    static void VisitFields(RecordBuilder<Self>& to) { \
        Base::template VisitFields<Self>(to);          \
        to.template SetBase<Base>();                   \
        to.StartOwnFields();                           \
        FOR_EACH(FIELDS_ENTRY, __VA_ARGS__)            \
    }
#define FIELDS_ENTRY(name) to.AddField(#name, &Self::name);
#define METHODS(...)                                    \
    template <class Self>                               \
    static void VisitMethods(RecordBuilder<Self>& to) { \
        FOR_EACH(METHODS_ENTRY, __VA_ARGS__)            \
    }
#define METHODS_ENTRY(name) to.AddMethod(#name, &Self::name);
#define PROPERTIES(...)                                    \
    template <class Self>                                  \
    static void VisitProperties(RecordBuilder<Self>& to) { \
        FOR_EACH(PROPERTIES_ENTRY, __VA_ARGS__)            \
    }
#define PROPERTIES_ENTRY(name) to.AddProperty(#name, &Self::name);
#define MARKS(...)                                    \
    template <class Self>                             \
    static void VisitMarks(RecordBuilder<Self>& to) { \
        to.AddMarks({__VA_ARGS__});                   \
    }
#define ATTRIBUTES(...) \
    static std::vector<Attribute> ListAttributes() { return {__VA_ARGS__}; }

struct RecordType;

// What a value of a C++ type is and how to reach into it without knowing the
// type at compile time. `Get` it with TypeOf<T>().
struct Type {
    enum class Kind : uint8_t {
        Plain,     // one value: numbers, text, vectors, dates, curves …
        List,      // std::vector, std::array
        Map,       // OrderedMap, std::map, std::unordered_map
        Optional,  // std::optional
        Shared,    // std::shared_ptr to a record, copied by identity
        Ref,       // a reference to an object or component
        Record,    // a struct or class with FIELDS
    };

    std::string name;  // as written in C++: "TruckController::Axle"
    Kind kind = Kind::Plain;
    size_t size = 0;
    const EnumType* enumeration = nullptr;

    void (*copy)(void* to, const void* from) = nullptr;  // null when it can't be copied

    // Plain: as a Value, and as text in a template. Both writes throw TypeError.
    Value (*read)(const void* at) = nullptr;
    void (*write)(void* at, const Value& value) = nullptr;
    std::string (*format)(const void* at) = nullptr;
    void (*parse)(void* at, std::string_view text) = nullptr;

    // List, Map, Optional, Shared: what is inside.
    const Type& (*element)() = nullptr;
    size_t (*count)(const void* at) = nullptr;  // 0 or 1 for Optional and Shared
    void* (*item)(void* at, size_t index) = nullptr;
    void (*resize)(void* at, size_t count) = nullptr;
    std::string (*keyAt)(const void* at, size_t index) = nullptr;  // Map only
    void* (*insert)(void* at, std::string_view key) = nullptr;     // Map only

    // Ref
    Tracked* (*target)(const void* at) = nullptr;
    bool (*point)(void* at, Tracked* target) = nullptr;  // false when the target is another class

    const RecordType& (*record)() = nullptr;  // Record only
};

// Says what is wrong with a value and where in the record: "axles[2].wheelRadius".
// Whoever knows adds file and line.
struct TypeError : std::runtime_error {
    explicit TypeError(const std::string& problem) : runtime_error(problem), problem(problem) {}
    TypeError(const std::string& path, const std::string& problem)
        : runtime_error(path + ": " + problem), path(path), problem(problem) {}
    std::string path;
    std::string problem;
};

struct FieldMark {
    enum Flags : uint32_t {
        None = 0,
        Deleted = 1,        // read from old saves, no longer written
        NonSerialized = 2,  // not written into saves
        Required = 4,       // a template that leaves it empty is refused
        Optional = 8,       // a screen's file may leave it out
    };
    std::string_view field;
    uint32_t flags = None;
    std::string_view oldName = {};  // also found under this name
};

struct Field {
    std::string name;
    const Type& (*type)() = nullptr;
    std::ptrdiff_t offset = 0;
    uint32_t flags = 0;
    std::string oldName;

    void* In(void* record) const { return static_cast<char*>(record) + offset; }
    const void* In(const void* record) const { return static_cast<const char*>(record) + offset; }
};

struct Method {
    std::string name;
    const Type* argument = nullptr;                                  // null when it takes none
    std::function<Value(void* record, const Value& argument)> call;  // the result as a Value where it has one
};

struct Property {
    std::string name;
    std::function<Value(const void* record)> read;
};

// Something said of a field or property that means nothing to the type table itself.
struct Attribute {
    std::string member;  // as declared; empty: said of the record
    std::any data;
};

struct RecordType {
    std::string name;
    const RecordType* base = nullptr;
    std::vector<Field> fields;  // the base's first
    size_t ownFrom = 0;         // fields from here on are this record's own
    std::vector<Method> methods;
    std::vector<Property> properties;
    std::vector<Attribute> attributes;
    std::shared_ptr<void> (*create)() = nullptr;  // null when it can't be made without arguments

    RecordType();
    ~RecordType();

    // By name as declared or without its m_, which is how templates write it; also by an old name.
    const Field* FindField(std::string_view name) const;
    const Method* FindMethod(std::string_view name) const;      // own ones first, then the base's
    const Property* FindProperty(std::string_view name) const;  // likewise
    const std::any* FindAttribute(std::string_view member, const std::type_info& kind) const;  // likewise
    template <class A>
    const A* FindAttribute(std::string_view member = {}) const {
        return std::any_cast<A>(FindAttribute(member, typeid(A)));
    }
};

template <class T>
const Type& TypeOf();
template <class T>
const RecordType& RecordTypeOf();

// --- Whole values through their tables

Value ReadValue(const Type& type, const void* at);
// Lists and maps are replaced, records keep what the value lacks, unknown keys
// are ignored. Throws TypeError with the path to what didn't fit.
void WriteValue(const Type& type, void* at, const Value& value);
// As a template writes it. The items of a list stand between blanks ("0,1 0.95,1 1,0"),
// texts and names of a list between commas.
std::string FormatValue(const Type& type, const void* at);
void ParseValue(const Type& type, void* at, std::string_view text);
// Our own files are held to their types: these throw TypeError for the first key that
// no record has, and for the first field marked Required that is still empty.
void RefuseUnknownKeys(const Type& type, const Value& value);
void RefuseEmptyFields(const RecordType& record, const void* at);
void CopyValue(const Type& type, void* to, const void* from);
// Calls `visit` for every Ref inside, lists and nested records included.
void EachRef(const Type& type, void* at, const std::function<void(const Type& ref, void* at)>& visit);

template <class T>
Value ToValue(const T& record) {
    return ReadValue(TypeOf<T>(), &record);
}
template <class T>
void FromValue(T& record, const Value& value) {
    WriteValue(TypeOf<T>(), &record, value);
}

// --- How the tables are made

// Give a type of your own a text form by specialising this:
//   template <> struct TextForm<Curve> {
//       static std::string Format(const Curve&);
//       static Curve Parse(std::string_view);   // throws TypeError
//   };
// Optionally also `static Value Read(const T&)` and `static T Write(const Value&)`.
template <class T>
struct TextForm;

template <class T>
concept HasTextForm = requires(const T& value, std::string_view text) {
    { TextForm<T>::Format(value) } -> std::convertible_to<std::string>;
    { TextForm<T>::Parse(text) } -> std::convertible_to<T>;
};

template <class Self>
class RecordBuilder;

template <class T>
concept HasFields = requires(RecordBuilder<T>& builder) {
    T::template VisitFields<T>(builder);
};

template <class T>
constexpr std::string_view TypeName() {
    // "constexpr std::string_view TypeName() [with T = Axle; std::string_view = …]"
    constexpr std::string_view text = __PRETTY_FUNCTION__;
    constexpr size_t start = text.find("T = ") + 4;
    constexpr size_t end = text.find_first_of(";]", start);
    return text.substr(start, end - start);
}

// Fills a RecordType. What doesn't depend on the record is done in Types.cpp:
// this code is made anew for every record.
class RecordFiller {
public:
    explicit RecordFiller(RecordType& record) : m_record(record) {}
    void StartOwnFields() { m_record.ownFrom = m_record.fields.size(); }
    void AddMarks(std::initializer_list<FieldMark> marks);
    void AddAttributes(std::vector<Attribute> attributes);

protected:
    void Add(const char* name, const Type& (*type)(), std::ptrdiff_t offset);
    void Add(const char* name, const Type* argument, std::function<Value(void*, const Value&)> call);
    void Add(const char* name, std::function<Value(const void*)> read);

    RecordType& m_record;
};

template <class Self>
class RecordBuilder : public RecordFiller {
public:
    using RecordFiller::RecordFiller;

    template <class T, class Owner>
    void AddField(const char* name, T Owner::*member) {
        static_assert(sizeof(T Self::*) == sizeof(std::ptrdiff_t));
        T Self::*inSelf = member;
        Add(name, &TypeOf<T>, std::bit_cast<std::ptrdiff_t>(inSelf));
    }
    template <class Base>
    void SetBase() {
        m_record.base = &RecordTypeOf<Base>();
    }
    template <class R, class Owner>
    void AddMethod(const char* name, R (Owner::*method)()) {
        Add(name, nullptr,
            [method](void* self, const Value&) { return Call([&] { return (static_cast<Self*>(self)->*method)(); }); });
    }
    template <class R, class Owner>
    void AddMethod(const char* name, R (Owner::*method)() const) {
        Add(name, nullptr, [method](void* self, const Value&) {
            return Call([&] { return (static_cast<const Self*>(self)->*method)(); });
        });
    }
    template <class R, class Owner, class A>
    void AddMethod(const char* name, R (Owner::*method)(A)) {
        AddMethodWith<A>(name, method);
    }
    template <class R, class Owner, class A>
    void AddMethod(const char* name, R (Owner::*method)(A) const) {
        AddMethodWith<A>(name, method);
    }
    template <class R, class Owner>
    void AddProperty(const char* name, R (Owner::*getter)() const) {
        Add(name,
            [getter](const void* self) { return Call([&] { return (static_cast<const Self*>(self)->*getter)(); }); });
    }

private:
    template <class A, class M>
    void AddMethodWith(const char* name, M method) {
        using Argument = std::remove_cvref_t<A>;
        Add(name, &TypeOf<Argument>(), [method](void* self, const Value& value) {
            Argument argument{};
            WriteValue(TypeOf<Argument>(), &argument, value);
            return Call([&] { return (static_cast<Self*>(self)->*method)(argument); });
        });
    }
    template <class F>
    static Value Call(const F& call) {
        using R = std::remove_cvref_t<decltype(call())>;
        if constexpr (std::is_void_v<R>) {
            call();
            return {};
        } else if constexpr (std::is_constructible_v<Value, R>) {
            return Value(call());
        } else {
            const R result = call();
            return ReadValue(TypeOf<R>(), &result);
        }
    }
};

// A T that only the caller knows as one. Every record and every service passes here, and make_shared
// would have a build compile a dozen functions more for each.
template <class T, class... Arguments>
std::shared_ptr<void> MakeUntyped(Arguments&&... arguments) {
    void (*const end)(void*) = [](void* made) { delete static_cast<T*>(made); };
    return {static_cast<void*>(new T(std::forward<Arguments>(arguments)...)), end};
}

template <class T>
const RecordType& RecordTypeOf() {
    // Filled after it is published, for a record may hold a list of itself.
    static RecordType record;
    static const bool filled = [] {
        record.name = TypeName<T>();
        RecordBuilder<T> builder(record);
        if constexpr (HasFields<T>) T::template VisitFields<T>(builder);
        if constexpr (requires { T::template VisitMethods<T>(builder); }) T::template VisitMethods<T>(builder);
        if constexpr (requires { T::template VisitProperties<T>(builder); }) T::template VisitProperties<T>(builder);
        if constexpr (requires { T::template VisitMarks<T>(builder); }) T::template VisitMarks<T>(builder);
        if constexpr (requires { T::ListAttributes(); }) builder.AddAttributes(T::ListAttributes());
        if constexpr (std::is_default_constructible_v<T>) {
            record.create = &MakeUntyped<T>;
        }
        return true;
    }();
    (void)filled;
    return record;
}

#include "engine/base/TypesOf.h"

template <class T>
std::shared_ptr<T> Value::AsRecord() const {
    const RecordValue* value = Record();
    return value && value->type == &TypeOf<T>() ? std::static_pointer_cast<T>(value->record) : nullptr;
}

// Wraps a record for an event's parameter: shared, not copied.
template <class T>
Value RecordAsValue(std::shared_ptr<T> record) {
    return RecordValue{&TypeOf<T>(), std::move(record)};
}
