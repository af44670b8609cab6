/*
 * Makes sure that an object has a single Sticky, and gives it a GUID if none was written down.
 */
#include "ui/framework/Sticky.h"

#include <stdexcept>

#include "engine/scene/Object.h"
#include "foundation/Guid.h"

namespace RXW {

COMPONENT(Sticky)

void Sticky::OnWake() {
    // This component is in the count itself, so one is the normal result. The throw comes before a
    // GUID is made.
    if (GetObject().FindAll<Sticky>().size() > 1) {
        throw std::runtime_error(
            "RXW.Sticky Error - You cannot attach more than one Sticky component to a single game object.");
    }
    if (!m_sUniqueGuid.empty()) return;
    m_bUnsafe = true;
    m_sUniqueGuid = GUID::Generate().ToString();
}

std::string Sticky::Id() const { return (m_bUnsafe ? "RXW-UNSAFE-" : "RXW-") + m_sUniqueGuid; }
std::string Sticky::Path() const { return "/" + GetObject().Path(); }
std::string Sticky::Name() const { return GetObject().Name(); }

}  // namespace RXW
