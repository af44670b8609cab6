// Buying things, and what was bought.
#include "engine/base/Files.h"
#include "engine/base/Log.h"
#include "engine/device/HostInfo.h"
#include "engine/scene/World.h"
#include "engine/ui/UIControls.h"
#include "platform/save/VorlaSaveManager.h"
#include "platform/store/VorlaStore.h"

namespace VorlaPlatform::Testing {

// The store lets go of a purchase once that is saved, together with what it gave: here nothing.
struct TesterSave : VorlaSaveRoot {
    FIELDS_AFTER(VorlaSaveRoot)
    bool HasProgress() const { return false; }
    static bool ConflictCheck(TesterSave&, const TesterSave&) { return false; }
};
class TesterSaveManager : public VorlaSaveManagerOf<TesterSave> {};

class Store : public Component {
public:
    void OnStart() override {
        VorlaPlayerPrefs::Create();
        if (!VorlaSaveManager::Instance()) VorlaSaveManager::Create<TesterSaveManager>();
        if (!VorlaSaveManager::HasSave("save")) WriteFile(TheHost().dataFolder + "/save.dat", "{}");
        VorlaSaveManager::LoadSave("save");
        VorlaStore::Create();
        std::vector<std::string> ids;
        for (const VorlaStore::Product& product : m_products) {
            VorlaStore::AddProduct(product);
            ids.push_back(product.m_sProductIdentifier);
        }
        m_productList->SetOptions(std::move(ids));
        VorlaStore::RequestProductList(false);
    }

    void OnEnable() override {
        VorlaStore* store = VorlaStore::Get();
        if (!store) return;
        store->StoreSetup.Add(this, [] { LogInfo("Store ready"); });
        store->ProductSetup.Add(this, [](const std::string& id) { LogInfo("Product id " + id + " ready."); });
        store->PurchaseStart.Add(this, [](const std::string& id) { LogInfo("Purchase Start for product " + id); });
        store->PurchaseComplete.Add(this, [](const std::string& id, bool isSale) {
            LogInfo("Purchase Complete for product " + id + " is sale " + Value(isSale).AsText());
        });
        store->PurchaseHasFailed.Add(this, [] { LogInfo("Purchase Failed"); });
        store->PurchaseIsCancelled.Add(this, [] { LogInfo("Purchased Cancelled"); });
        store->RestoreStarted.Add(this, [] { LogInfo("Restore started"); });
        store->RestoreFailed.Add(this, [] { LogError("Restore failed"); });
    }

    void MakePurchase() {
        const auto index = static_cast<size_t>(m_productList->GetValue());
        if (index < m_products.size()) VorlaStore::StartPurchaseStoreProduct(m_products[index].m_sProductIdentifier);
    }
    void RestorePurchases() { VorlaStore::RestorePurchases(); }

    Ref<UIDropdown> m_productList;
    std::vector<VorlaStore::Product> m_products;
    FIELDS_AFTER(Component, m_productList, m_products)
    METHODS(MakePurchase, RestorePurchases)
};

class PurchaseEntry : public Component {
public:
    void OnStart() override {
        m_nameText->SetText(Name);
        m_priceText->SetText(CurrencyType + Price);
    }
    Ref<UIText> m_nameText, m_priceText;
    std::string Name, Price, CurrencyType;
    FIELDS_AFTER(Component, m_nameText, m_priceText, Name, Price, CurrencyType)
};

class PurchaseList : public Component {
public:
    void OnEnable() override {
        VorlaStore* store = VorlaStore::Get();
        if (!store) return;
        if (VorlaStore::IsStoreSetup())
            CreateList();
        else
            m_setup = store->StoreSetup.Add(this, [this] {
                CreateList();
                VorlaStore::Get()->StoreSetup.Remove(m_setup);
            });
        m_complete = store->PurchaseComplete.Add(this, [this](const std::string& id, bool) { AddPurchase(id); });
    }
    void OnDisable() override {
        if (VorlaStore::Exists()) VorlaStore::Get()->PurchaseComplete.Remove(m_complete);
    }

    Ref<PurchaseEntry> m_entryTemplate;
    Ref<Object> m_contentObject;
    FIELDS_AFTER(Component, m_entryTemplate, m_contentObject)

private:
    void CreateList() {
        LogInfo("[PurchaseList] - Creating a list of previously purchased items");
        for (const auto& [id, product] : VorlaStore::GetProductList()) {
            if (product->m_bHasBeenPurchased) AddRow(*product);
        }
    }
    void AddPurchase(const std::string& id) {
        LogInfo("[PurchaseList] - Purchase complete, Attempting to add to purchase list");
        if (const VorlaStore::Product* product = VorlaStore::GetProduct(id))
            AddRow(*product);
        else
            LogInfo("[PurchaseList] - Unable to find product id in cache");
    }
    void AddRow(const VorlaStore::Product& product) {
        Object& row = Clone(m_entryTemplate->GetObject(), {.parent = m_contentObject.Get()});
        auto& entry = *row.Find<PurchaseEntry>();
        entry.Name = product.m_sTitle;
        entry.Price = product.m_sPrice;
        entry.CurrencyType = product.m_sCurrencySymbol;
        row.SetChildIndex(0);  // the newest first
        row.SetActive(true);
    }
    int m_setup = 0, m_complete = 0;
};

COMPONENT(TesterSaveManager)
COMPONENT(Store)
COMPONENT(PurchaseEntry)
COMPONENT(PurchaseList)

}  // namespace VorlaPlatform::Testing
