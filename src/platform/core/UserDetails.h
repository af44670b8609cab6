#pragma once

#include "engine/scene/Component.h"
#include "foundation/Multicast.h"
#include "foundation/PerRun.h"

// Tells the platform's services who the player is. A service adds one to its own
// object, reads the id if there is one, and else waits for the event.
class UserDetails : public Component {
public:
    static void SetId(const std::string& userId);  // and tells all enabled ones, in the order of enabling
    static bool HasUserId() { return !g_state->m_userId.empty(); }
    static const std::string& UserId() { return g_state->m_userId; }

    Multicast<const std::string&> OnUserIdUpdated;

    void OnEnable() override;
    void OnDisable() override;

private:
    struct State {
        std::string m_userId;
        std::vector<UserDetails*> m_userDetailsListeners;
    };
    static constexpr PerRun<State, UserDetails> g_state{};
};
