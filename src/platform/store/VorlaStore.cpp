/*
 * Stands between the game and the phone's store: the static calls look up the one store object and
 * pass on to its strategy, which holds the catalogue. Completed purchases come back as events, and
 * the store listens to its own PurchaseComplete to hand out the currencies of a bundle through
 * VorlaCurrency. Purchases owed from elsewhere go through the same events, inside one save. The
 * last part works out the player's country from the store's currency, the phone's country and its
 * language, in that order.
 */
#include "platform/store/VorlaStore.h"

#include <algorithm>

#include "engine/base/TextForms.h"
#include "engine/device/HostInfo.h"
#include "platform/core/VorlaCore.h"
#include "platform/save/PaidPurchases.h"
#include "platform/save/VorlaSaveManager.h"
#include "platform/store/PurchasingFrameworkStrategy.h"
#include "platform/store/VorlaCurrency.h"

COMPONENT(VorlaStore)

// --- What all strategies share

bool IStoreStrategy::AddProduct(std::shared_ptr<VorlaStore::Product> product) {
    // The first record of an id stays; a second one is refused and doesn't update it.
    if (m_storeProducts.Has(product->m_sProductIdentifier)) return false;
    const std::string id = product->m_sProductIdentifier;
    m_storeProducts[id] = std::move(product);
    return true;
}

VorlaStore::Product* IStoreStrategy::GetProduct(std::string_view productId) {
    const auto* product = m_storeProducts.Find(productId);
    return product ? product->get() : nullptr;
}

void IStoreStrategy::ProductPurchased(const std::string& productId) {
    if (VorlaStore::Product* product = GetProduct(productId)) product->m_bHasBeenPurchased = true;
}

// Tells a new sale from a purchase that merely comes back. A consumable counts as a sale each
// time; anything else does so once, and not during a restore. Ask before ProductPurchased sets the
// mark, or a first purchase already looks like an old one.
bool IStoreStrategy::IsPurchaseActualSale(const std::string& productId) const {
    const auto* product = m_storeProducts.Find(productId);
    if (!product) return false;
    return (*product)->m_bIsConsumable || (!IsRestoringPurchases && !(*product)->m_bHasBeenPurchased);
}

// --- Life

VorlaStore::VorlaStore() = default;
// Defined here because the unique_ptr needs the whole IStoreStrategy to delete it, and the header
// just declares that type.
VorlaStore::~VorlaStore() = default;

void VorlaStore::OnWake() {
    m_storeStrategy = std::make_unique<PurchasingFrameworkStrategy>();
    m_storeStrategy->Init({.Parent = this, .VerboseLogging = VerboseLogging});
    // Bundles are paid out by the same event the game hears, so their currencies also fall inside
    // the call that announces the purchase.
    PurchaseComplete.Add(this, [this](const std::string& id, bool) { BundlePurchaseComplete(id); });
}

void VorlaStore::OnDestroy() {
    m_bundles.clear();
    m_storeStrategy->Destroy();
}

// Null when there is no store, and also before OnWake has made the strategy.
IStoreStrategy* VorlaStore::Strategy() {
    const VorlaStore* store = Get();
    return store ? store->m_storeStrategy.get() : nullptr;
}

// --- Passed on

std::string VorlaStore::CurrencyCode() { return Strategy() ? Strategy()->CurrencyCode() : ""; }
bool VorlaStore::IsStoreSetup() { return Exists() && Strategy()->HasProductList; }

void VorlaStore::RequestProductList(bool force) {
    IStoreStrategy* strategy = Strategy();
    // Nothing is asked while a request is under way or once the list is there; force is handed on
    // but doesn't lift these conditions.
    if (strategy && !strategy->WaitingForProductList && !strategy->HasProductList) strategy->RequestProducts(force);
}

bool VorlaStore::StartPurchaseStoreProduct(const std::string& productId) {
    return Strategy() && Strategy()->StartPurchase(productId);
}
void VorlaStore::RestorePurchases() {
    if (Strategy()) Strategy()->RestorePurchases();
}
void VorlaStore::FinishPendingTransactions() {
    if (Strategy()) Strategy()->FinishPendingTransactions();
}

bool VorlaStore::AddProduct(std::shared_ptr<Product> product) {
    return Strategy() && Strategy()->AddProduct(std::move(product));
}
bool VorlaStore::AddProduct(const std::string& productId, int32_t quantity, bool isConsumable) {
    const auto product = std::make_shared<Product>();
    product->m_sProductIdentifier = productId;
    product->m_nQuantity = quantity;
    product->m_bIsConsumable = isConsumable;
    return AddProduct(product);
}
const VorlaStore::Product* VorlaStore::GetProduct(std::string_view productId) {
    return Exists() ? Strategy()->GetProduct(productId) : nullptr;
}
bool VorlaStore::RemoveProduct(const std::string& productId) {
    return Strategy() && Strategy()->RemoveProduct(productId);
}
void VorlaStore::RemoveAllProducts() {
    if (Strategy()) Strategy()->RemoveAllProducts();
}
const VorlaStore::Catalogue& VorlaStore::GetProductList() {
    // Gives callers without a store something to refer to, as the list is returned by reference.
    static const Catalogue none;
    return Exists() ? Strategy()->GetProductList() : none;
}
bool VorlaStore::IsPurchaseActualSale(const std::string& productId) {
    return Strategy() && Strategy()->IsPurchaseActualSale(productId);
}
bool VorlaStore::IsProductAvailableInStore(std::string_view productId) {
    const Product* product = GetProduct(productId);
    // Unknown, the state before the store has answered, counts as not available.
    return product && product->m_available == Product::Availability::k_eAvailable;
}
int32_t VorlaStore::GetProductQuantity(std::string_view productId, int32_t def) {
    const Product* product = GetProduct(productId);
    return product ? product->m_nQuantity : def;
}

void VorlaStore::TransactionComplete(const std::string& productId, const std::string& transactionId,
                                     const std::string& purchaseData, const std::string& signature, bool isActualSale,
                                     bool succeeded) {
    // Marked before the event, so whoever hears the receipt finds the product owned. For that
    // reason isActualSale comes from the caller: asked here, a first purchase of a lasting product
    // would no longer count as a sale.
    m_storeStrategy->ProductPurchased(productId);
    // The receipt is filled by position and has success before actual sale, the reverse of this
    // method's parameters. The purchase data goes in twice, as data and as raw data.
    PurchaseReceiptReceived({productId, transactionId, purchaseData, purchaseData, signature, succeeded, isActualSale});
}

void VorlaStore::GiveOwed() {
    // A copy, so that noting purchases inside the loop can't disturb the list being walked.
    const auto owed = PaidPurchases::Owed();
    if (owed.empty() || !Exists()) return;
    // Holds to the end of the method, so that the gifts and the notes that they were given reach
    // the save together. Saved apart, a stop in between could give a purchase twice or lose it.
    const SavedAsOne together;
    for (const PaidPurchases::Purchase& each : owed) {
        // Left without a note by Add, so it isn't recorded as given.
        if (!GetProduct(each.product)) continue;  // a newer version's
        LogInfo("The purchase " + each.transaction + " of " + each.product + " is given to the save that was kept");
        // The false says that this is no new sale; the player paid for it earlier.
        Get()->PurchaseComplete(each.product, false);
        Get()->PurchaseConfirmed(each.product, false, "");
        PaidPurchases::Add(each);
    }
}

void VorlaStore::CurrencyLog(std::string_view format, const std::vector<Value>& arguments) const {
    if (m_currencyLogs) VorlaCore::Log("Currency: " + FormatText(format, arguments));
}

// --- Bundles

bool VorlaStore::AddBundle(const Bundle& bundle) {
    // Like currencies, bundles are refused before waking, and a name that is taken keeps its first
    // bundle.
    return HasWoken() && m_bundles.emplace(bundle.m_sName, bundle).second;
}

const VorlaStore::Bundle* VorlaStore::GetBundle(std::string_view name) const {
    const auto found = m_bundles.find(name);
    return found == m_bundles.end() ? nullptr : &found->second;
}

bool VorlaStore::AddBundleCurrency(std::string_view bundleName, const std::string& currency, int32_t quantity) {
    const auto found = m_bundles.find(bundleName);
    if (found == m_bundles.end()) return false;
    // Appended without a look for the same currency, so adding it twice pays out both amounts. Use
    // SetBundleCurrencyQuantity to change one.
    found->second.m_currencyAmounts.push_back({currency, quantity});
    return true;
}

bool VorlaStore::SetBundleCurrencyQuantity(std::string_view bundleName, std::string_view currency, int32_t quantity) {
    const auto found = m_bundles.find(bundleName);
    if (found == m_bundles.end()) return false;
    auto& amounts = found->second.m_currencyAmounts;
    // Compares by name and stops at the first match; a second entry of the same currency keeps its
    // amount.
    const auto amount = std::ranges::find(amounts, currency, &CurrencyAmount::m_sName);
    if (amount == amounts.end()) return false;
    amount->m_nQuantity = quantity;
    return true;
}

void VorlaStore::BundlePurchaseComplete(const std::string& productId) {
    const Product* product = GetProduct(productId);
    // A product leads to its bundle by the game item, which must equal the bundle's name. Products
    // that sell something else find none and end here.
    const Bundle* bundle = product ? GetBundle(product->m_sGameItem) : nullptr;
    if (!bundle) return;
    for (const CurrencyAmount& amount : bundle->m_currencyAmounts) {
        VorlaCurrency& currency = *VorlaCurrency::Get();
        // Set anew in each round, because the logged grant below uses the context up. An amount of
        // 500 Gems is reported as Bundle_Gems_500.
        currency.SetCurrencyGiveContext(FormatText("Bundle_{0}_{1}", {amount.m_sName, amount.m_nQuantity}), 1);
        currency.CurrencyAddToBalance(amount.m_sName, amount.m_nQuantity, true);
    }
}

// --- The country

namespace {

// Most currencies begin with the letters of their country.
constexpr std::string_view k_currencies =
    "AED ALL AMD ANG AOA ARS AUD AWG AZN BDT BGN BOB BRL BSD BYN BZD BAM BWP CAD CHF CLP CNY COP CRC CVE CZK DKK DOP "
    "DZD EGP EUR FJD GBP GHS GTQ HKD HNL HRK HTG HUF IDR ILS INR ISK JMD JOD JPY KES KGS KRW KZT LAK LBP LKR MAD MDL "
    "MKD MOP MXN MUR MYR MZN NAD NGN NIO NOK NPR NZD PAB PEN PGK PHP PKR PLN PYG QAR RON RSD RUB RWF SAR SEK SGD SVC "
    "THB TJS TND TMT TRY TTD TWD TZS UAH UGX USD UYI UYU UYW UZS VES VND XAF XCD XOF YER ZAR ZMW ZWL";
// Goes before the rule of first letters, for currencies where that gives no country or too few:
// EUR would become EU. A list may have any order, as it is just searched for the phone's country.
const std::map<std::string_view, std::string_view> k_otherCountries = {
    {"ANG", "NL"},
    {"CHF", "CH,LI"},
    {"EUR", "AT,BE,CY,EE,FI,FR,DE,GR,IE,IT,LV,LT,LU,MT,NL,PT,SK,SI,ES"},
    {"USD", "AL,AR,BA,BR,BS,BY,BZ,CM,CV,DO,EC,FJ,GT,HN,IS,JO,KR,KW,MK,NA,OM,PR,PY,RS,SV,TT,TW,US,UY,ZW"},
    {"XAF", "CM,CF,CG,TD,GQ,GA"},
    {"XCD", "AG"},
    {"XOF", "BJ,BF,CI,GW,ML,NE,SN,TG"}};

// One pick for each language, used when the phone's country isn't among those that pay in euros.
const std::map<SystemLanguage, std::string_view> k_euroCountries = {
    {SystemLanguage::Hungarian, "AT"},  {SystemLanguage::Turkish, "CY"},    {SystemLanguage::Estonian, "EE"},
    {SystemLanguage::Finnish, "FI"},    {SystemLanguage::French, "FR"},     {SystemLanguage::German, "DE"},
    {SystemLanguage::Greek, "GR"},      {SystemLanguage::English, "IE"},    {SystemLanguage::Italian, "IT"},
    {SystemLanguage::Latvian, "LV"},    {SystemLanguage::Lithuanian, "LT"}, {SystemLanguage::Dutch, "NL"},
    {SystemLanguage::Portuguese, "PT"}, {SystemLanguage::Slovak, "SK"},     {SystemLanguage::Slovenian, "SI"},
    {SystemLanguage::Spanish, "ES"}};
const std::map<SystemLanguage, std::string_view> k_dollarCountries = {{SystemLanguage::Arabic, "BH"},
                                                                      {SystemLanguage::Belarusian, "BY"},
                                                                      {SystemLanguage::English, "US"},
                                                                      {SystemLanguage::Icelandic, "IS"},
                                                                      {SystemLanguage::Ukrainian, "UA"}};

std::string_view CountriesOf(std::string_view currency) {  // none, one, or a list
    if (const auto other = k_otherCountries.find(currency); other != k_otherCountries.end()) return other->second;
    // The length matters: an empty currency would be found at position 0 and answer AE. The spaces
    // in the list keep three letters from matching across two neighbours. JPY is found and gives
    // JP.
    const size_t at = currency.size() == 3 ? k_currencies.find(currency) : k_currencies.npos;
    return at == k_currencies.npos ? "" : k_currencies.substr(at, 2);
}

}  // namespace

std::string VorlaStore::FindCountry() const {
    const std::string currency = CurrencyCode(), device = VorlaCore::GetSystemCountry();
    const std::string_view countries = CountriesOf(currency);
    // Two characters mean exactly one country, and that beats the phone's: PLN gives PL even on a
    // phone set to DE.
    if (countries.size() == 2) return std::string(countries);
    // For a shared currency the phone decides if its country is in the list: EUR and FR give FR.
    // With a currency that is missing or unknown its country is taken as it stands.
    if (!device.empty() && (countries.empty() || countries.find(device) != countries.npos)) return device;

    const SystemLanguage language = Language::SystemLanguageOf(TheHost().language);
    const auto byLanguage = [&](const auto& table, const char* otherwise) {
        const auto found = table.find(language);
        return std::string(found == table.end() ? otherwise : found->second);
    };
    // Reached with EUR on a phone set to US, for example: Italian then gives IT, and a language
    // without an entry, such as Polish, DE.
    if (currency == "EUR") return byLanguage(k_euroCountries, "DE");
    // US is also the last resort, so the result is never empty.
    return currency == "USD" ? byLanguage(k_dollarCountries, "US") : "US";
}

const std::string& VorlaStore::CountryCode() {
    // Worked out at the first call and then kept. Ask once the store's currency is known, as an
    // earlier answer rests on the phone alone and stays.
    if (m_countryCode.empty()) {
        m_countryCode = FindCountry();
        VorlaCore::Log("VorlaStore: store country code determined to be: " + m_countryCode);
    }
    return m_countryCode;
}
