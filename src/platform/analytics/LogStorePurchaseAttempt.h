#pragma once

#include "platform/store/VorlaStore.h"

// Reports each receipt of the store to the analytics services.
class LogStorePurchaseAttempt : public Component {
public:
    void OnEnable() override;
    void OnDisable() override;

private:
    int m_subscription = 0;
};
