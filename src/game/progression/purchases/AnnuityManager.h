#pragma once

#include <string>
#include <vector>

#include "engine/base/DateTime.h"
#include "engine/scene/Component.h"
#include "platform/store/VorlaStore.h"

// Passes that pay gems day by day for as long as they run: `Game::AnnuityManager()`.
// The store sells them (game item "Annuity"); a server says which ones the player
// has, and pays. The game has neither such a server nor passes in economy.json,
// so nothing leads here yet.
class AnnuityManager : public Component {
public:
    MEMBER_ENUM(AnnuityType, WEEKLY, MONTHLY, TRIMESTER, ANNUAL)  // in the names of texts
    MEMBER_ENUM(AnnuityEvent, ClaimSuccess, ClaimFail)

    struct Annuity {
        std::string iapName;  // in the store
        AnnuityType annuityType = AnnuityType::WEEKLY;
        int32_t percentOff = 0;
        // As the server says
        bool isOwned = false;
        DateTime expiryDate;
        FIELDS(iapName, annuityType, percentOff)

        const VorlaStore::Product* storeProduct = nullptr;
        int GetDaysLeft() const;  // whole ones
    };
    std::vector<Annuity> m_annuities;
    FIELDS_AFTER(Component, m_annuities)
    DateTime m_nextClaimDate;

    const std::vector<Annuity>& Annuities() const { return m_annuities; }
    int AnnuityCount() const { return static_cast<int>(m_annuities.size()); }
    const Annuity* GetAnnuityFromAnnuityType(AnnuityType type) const;  // null when there is none
    std::string CheckAnnuitiesValid() const;  // the first that the store doesn't sell, else empty

    void Setup();  // once the products are known
    void SetStateFromServer(const Value& answer);
    void Claim();
    void OnDebugSuccess(const Value& answer);
};
