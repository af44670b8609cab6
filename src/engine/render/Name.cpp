#include "engine/render/Name.h"

#include <deque>
#include <mutex>
#include <unordered_map>

namespace {

// Materials may be read on a loading thread, so names are made under a lock.
struct Names {
    std::mutex mutex;
    std::deque<std::string> texts;
    std::unordered_map<std::string_view, int> indices;
};

Names& All() {
    static Names& names = *new Names;  // never destroyed, for other statics read it
    return names;
}

}  // namespace

Name::Name(std::string_view text) {
    Names& all = All();
    const std::scoped_lock lock(all.mutex);
    if (const auto found = all.indices.find(text); found != all.indices.end()) {
        m_index = found->second;
        return;
    }
    m_index = static_cast<int>(all.texts.size());
    all.indices.emplace(all.texts.emplace_back(text), m_index);
}

const std::string& Name::Text() const {
    Names& all = All();
    const std::scoped_lock lock(all.mutex);
    return all.texts[static_cast<size_t>(m_index)];
}
