/*
 * Keeps typed values in a map and turns it into checked text and back. The file starts with the
 * number of entries, followed by one line for each; ToString writes this form and ParseEntry reads
 * it, so both have to change together. Load keeps either all entries or none. Setters go through
 * SetValue to Changed, which marks the store dirty and, if the store was made that way, saves at
 * once. Save passes the text to WriteLater, while TakeForWriting gives it to a caller who writes
 * several files together.
 */
#include "platform/prefs/Prefs.h"

#include <sys/stat.h>

#include <charconv>
#include <filesystem>
#include <stdexcept>

#include "engine/base/Files.h"
#include "engine/base/TextForms.h"
#include "platform/core/AppSettings.h"
#include "platform/core/VorlaCore.h"
#include "platform/logging/VorlaLoggingController.h"

namespace {

char TypeCode(const Value& value) {
    switch (value.GetKind()) {
        case Value::Kind::Int32: return 'i';
        case Value::Kind::Float: return 'f';
        case Value::Kind::Text: return 's';
        default: return 'b';
    }
}

// Ties a line to its key, its value as text, the device and a text from the settings. If one of
// these changes, the lines already on disk no longer fit and their store loads empty.
uint32_t CheckValue(const std::string& key, const std::string& valueText) {
    return Prefs::FNV1aHash32(key + valueText + VorlaCore::DeviceIdentifier() + AppSettings::Get().m_prefsCheckText);
}

// The lines of a text, without their ends.
class Lines {
public:
    explicit Lines(std::string_view text) : m_rest(text) {}
    std::string Next() {
        if (m_rest.empty()) throw std::runtime_error("The file ends too early");
        const size_t end = std::min(m_rest.find('\n'), m_rest.size());
        const std::string line(m_rest.substr(0, end));
        // The last line may lack its line break: end is then the size of the rest, and end + 1
        // would reach past it.
        m_rest.remove_prefix(std::min(end + 1, m_rest.size()));
        return line;
    }

private:
    std::string_view m_rest;
};

// Turns a failed parse into an exception, so that Load has one place where a bad file is handled.
template <class T>
T OrInvalid(const std::optional<T>& value) {
    if (!value) throw std::runtime_error("Input string was not in a correct format");
    return *value;
}

int32_t ParseInt(const std::string& text) {
    const int64_t number = OrInvalid(ParseInt64(text));
    // A number out of range changes in the cast: 3000000000 becomes -1294967296, differs from the
    // original and is refused.
    if (number != static_cast<int32_t>(number)) throw std::runtime_error("Value was too large for an Int32");
    return static_cast<int32_t>(number);
}

bool ParseBool(std::string text) {
    for (char& c : text) c = static_cast<char>(std::tolower(static_cast<unsigned char>(c)));
    if (text != "true" && text != "false") throw std::runtime_error("String was not recognized as a valid Boolean");
    return text == "true";
}

std::pair<std::string, Value> ParseEntry(const std::string& line) {
    const size_t equals = line.find('=');
    if (equals == line.npos || equals == 0) throw std::runtime_error("Invalid pair format");
    // The check value has exactly eight digits, so the comma stands nine places after "=". In
    // "RacesPlayed=0F3B2D6A,i12" they are at 11 and 20, the type code is at 21 and the value
    // starts at 22. Something must follow the comma, but the value after the type code may be
    // empty, as for an empty text.
    const size_t comma = line.find(',', equals);
    if (comma != equals + 9 || comma + 1 >= line.size()) throw std::runtime_error("Invalid pair format");

    const std::string key = line.substr(0, equals);
    const std::string valueText = line.substr(comma + 2);
    uint32_t check = 0;
    const char* checkEnd = line.data() + comma;
    // Parsing has to stop right at the comma; if it stops earlier, a character wasn't a hex digit,
    // and the empty optional makes OrInvalid throw.
    if (std::from_chars(line.data() + equals + 1, checkEnd, check, 16).ptr != checkEnd) OrInvalid<int>({});
    // Compared before the value is converted and over the text just as it stands in the file, so
    // how a float is formatted or rounded doesn't matter here.
    if (check != CheckValue(key, valueText)) throw std::runtime_error("Check value error");

    switch (line[comma + 1]) {
        case 'b': return {key, ParseBool(valueText)};
        case 'f': return {key, static_cast<float>(OrInvalid(ParseDouble(valueText)))};
        case 'i': return {key, ParseInt(valueText)};
        case 's': return {key, valueText};
        default: throw std::runtime_error("Invalid type code");
    }
}

std::string FileName(const std::string& path) { return std::filesystem::path(path).filename().string(); }

}  // namespace

Prefs::Prefs(const std::string& name, bool saveOnEverySet)
    : m_name(name), m_path(BuildPath(name)), m_saveOnEverySet(saveOnEverySet) {
    Load();
}

std::string Prefs::BuildPath(const std::string& name) { return VorlaCore::GetGameStorageDirectory() + name + ".dat"; }

uint32_t Prefs::FNV1aHash32(std::string_view text) {
    uint32_t hash = 0x811C9DC5;
    // The cast to uint8_t keeps bytes above 127 from being sign-extended where char is signed,
    // which would flip the upper bits too. The product wraps at 32 bits, as FNV-1a wants. Other
    // results would invalidate the files already written.
    for (const char c : text) hash = (hash ^ static_cast<uint8_t>(c)) * 16777619u;
    return hash;
}

// --- Values

Value Prefs::Find(const std::string& key, const Value& def) const {
    const auto found = m_entries.find(key);
    return found == m_entries.end() ? def : found->second;
}

void Prefs::SetValue(const std::string& key, Value value) {
    // ParseEntry splits at the first "=", so a key "a=b" would come back as "a", and a line break
    // would cut the entry in two. Either would make the whole store unreadable, not just this
    // entry.
    if (key.empty() || key.find_first_of("=\r\n") != key.npos) {
        VorlaLoggingController::LogError("Prefs: '" + key + "' can't be a key; its value is not stored");
        return;
    }
    if (value.IsText() && value.Text()->find_first_of("\r\n") != std::string::npos) {
        VorlaLoggingController::LogError("Prefs: the text for '" + key + "' has a line break; it is not stored");
        return;
    }
    m_entries[key] = std::move(value);
    Changed();
}

void Prefs::Changed() {
    m_isDirty = true;
    // Save does nothing while saving is blocked; the flag set above then stays for a later try.
    if (m_saveOnEverySet) Save();
}

void Prefs::DeleteKey(const std::string& key) {
    m_entries.erase(key);
    Changed();
}

void Prefs::Clear() {
    m_entries.clear();
    m_isDirty = true;  // so that a save skipped during a race is made up for
    Save();
    std::error_code none;
    std::filesystem::remove(DamagedCopy(), none);  // what is deleted is gone everywhere
}

void Prefs::Copy(const Prefs& other) {
    // Takes over the damaged mark along with the entries, but not the name, the path or the way of
    // saving.
    m_entries = other.m_entries;
    m_isDamaged = other.m_isDamaged;
    Changed();
}

// --- The file

std::string Prefs::ToString() const {
    std::string text = std::to_string(m_entries.size()) + "\n";
    for (const auto& [key, value] : m_entries) {
        const std::string valueText = value.AsText();
        text += key + "=" + FormatNumber(static_cast<int64_t>(CheckValue(key, valueText)), "X8") + "," +
                TypeCode(value) + valueText + "\n";
    }
    return text;
}

// A blocked save returns before the dirty flag is cleared, so the change isn't forgotten. The text
// is made now and captured by value: later changes to the store, or its end, don't touch this
// write.
void Prefs::Save(bool force) {
    if (m_blockAutoSave && !force) return;
    // Login tokens are in there too. A failure is in the log; the next change tries again.
    WriteLater(m_path, [path = m_path, text = ToString()] { WriteFile(path, text, FileAccess::OwnerOnly); });
    m_isDirty = false;
}

// Clears the dirty flag although nothing is written yet, so the caller has to write what it gets.
// It doesn't look at m_blockAutoSave.
NewFile Prefs::TakeForWriting() {
    m_isDirty = false;
    return {.path = m_path, .content = ToString(), .access = FileAccess::OwnerOnly, .old = BuildPath(PreviousName())};
}

std::unique_ptr<Prefs> Prefs::Previous() const {
    std::error_code ignored;
    if (!std::filesystem::exists(BuildPath(PreviousName()), ignored)) return nullptr;
    auto previous = std::make_unique<Prefs>(PreviousName(), false);
    return previous->IsDamaged() ? nullptr : std::move(previous);
}

std::string Prefs::MarkOfTogether() { return VorlaCore::GetGameStorageDirectory() + "replacing"; }

void Prefs::Load() {
    m_isDirty = m_isDamaged = false;
    m_entries.clear();
    const auto text = ReadFile(m_path);
    if (!text) {
        std::error_code ignored;  // somebody else's, after a start with sudo, or gone
        // No text is normal on a first start. If the file is there all the same, or an earlier one
        // was kept, data existed, and the empty store must not pass for a new player's.
        m_isDamaged =
            std::filesystem::exists(m_path, ignored) || std::filesystem::exists(BuildPath(PreviousName()), ignored);
        VorlaCore::Log("Prefs: database '" + FileName(m_path) + "' does not yet exist so nothing to load.");
        return;
    }
    try {
        Lines lines(*text);
        const int32_t count = ParseInt(lines.Next());
        if (count < 0) throw std::runtime_error("Invalid count");
        for (int32_t i = 0; i < count; ++i) {
            const auto entry = ParseEntry(lines.Next());
            if (!m_entries.insert(entry).second)
                throw std::runtime_error("The key '" + entry.first + "' is there twice");
        }
        VorlaCore::Log("Prefs: successfully loaded prefs database '" + FileName(m_path) + "' with " +
                       std::to_string(count) + " entries.");
    } catch (const std::exception& error) {
        m_isDamaged = true;
        // Entries before the bad line are already in the map; they go too, so that no half-loaded
        // store is used.
        m_entries.clear();
        VorlaCore::Log("Prefs: '" + FileName(m_path) + "' parse error! " + error.what());
        // Put aside before the next save replaces it: money may still be rescued by hand.
        std::error_code ignored;
        std::filesystem::copy_file(m_path, DamagedCopy(), std::filesystem::copy_options::overwrite_existing, ignored);
    }
}

DateTime Prefs::LastWriteAccessUTC() const {
    // Waits for writes under way, or the time could be that of the file before them.
    FinishWriting();
    struct stat file {};
    if (stat(m_path.c_str(), &file) != 0) return {};
    // One tick is 100 ns, so 250000000 ns are 2500000 ticks. They are added apart from the seconds
    // because a double of today's size can't resolve single ticks.
    return DateTime::FromUnixSeconds(static_cast<double>(file.st_mtim.tv_sec)) + TimeSpan{file.st_mtim.tv_nsec / 100};
}
