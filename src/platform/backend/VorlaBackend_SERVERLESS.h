#pragma once

#include "platform/backend/IBackend.h"

// The game without a server: connected, never logged in. Calls go unanswered,
// so that features which need a server stay off. The player has an id all the
// same, which preferences and their cloud copy keep.
class VorlaBackend_SERVERLESS final : public VorlaBackend::IBackend {
public:
    explicit VorlaBackend_SERVERLESS(VorlaBackend::HostType hostType) : m_tokenHost(hostType) {}
    void Init(VorlaBackend& owner) override;
    std::string UserId() const override;
    bool IsConnected() const override { return true; }

private:
    std::string IdOfEarlierLogIn() const;

    VorlaBackend::HostType m_tokenHost;
};
