/*
 * Keeps the player's id and passes it on to the components in a shared list, which OnEnable and
 * OnDisable maintain.
 */
#include "platform/core/UserDetails.h"

#include <algorithm>

COMPONENT(UserDetails)

void UserDetails::SetId(const std::string& userId) {
    g_state->m_userId = userId;
    const auto listeners = g_state->m_userDetailsListeners;  // callbacks may change the list
    for (UserDetails* listener : listeners) {
        // An earlier callback may have disabled this listener, or even destroyed it, so the copied
        // pointer is looked up before use.
        if (std::ranges::find(g_state->m_userDetailsListeners, listener) == g_state->m_userDetailsListeners.end())
            continue;
        listener->OnUserIdUpdated(userId);
    }
}

void UserDetails::OnEnable() { g_state->m_userDetailsListeners.push_back(this); }
void UserDetails::OnDisable() { std::erase(g_state->m_userDetailsListeners, this); }
