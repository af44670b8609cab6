// Nothing in the game uses this yet: for the tools that import texts and build packages.
#pragma once

#include "engine/scene/Component.h"

// Every switch is off unless the data turn it on. FIELDS lists each member again, so a new one has
// to be added in both places.
struct PlatformSettingsModel {
    bool PostProcessLogging = false;
    bool AddMetalRequirement = false;
    bool EnableBitcode = false;
    bool EnableSupportForMacCatalyst = false;
    bool EnableSupportForMaciPhoneAndiPad = false;
    bool EnableSupportForAppleVisioniPhoneAndiPad = false;
    bool DisableLaunchSnapshot = false;
    std::string AssociatedDomain;
    FIELDS(PostProcessLogging, AddMetalRequirement, EnableBitcode, EnableSupportForMacCatalyst,
           EnableSupportForMaciPhoneAndiPad, EnableSupportForAppleVisioniPhoneAndiPad, DisableLaunchSnapshot,
           AssociatedDomain)
};

// Lets the model above sit on an object of a scene; it adds no behaviour.
class PlatformSettingsModelBehaviour : public Component {
public:
    PlatformSettingsModel PlatformSettings;
    FIELDS_AFTER(Component, PlatformSettings)
};

// Buckets are kept apart by platform and by development or production, so each of the four pairs
// has its own id.
struct ContentDeliverySettings {
    std::string contentProfileName, projectId;
    std::string androidDevelopmentBucketId, androidProductionBucketId;
    std::string iosDevelopmentBucketId, iosProductionBucketId;
    FIELDS(contentProfileName, projectId, androidDevelopmentBucketId, androidProductionBucketId, iosDevelopmentBucketId,
           iosProductionBucketId)
};

// --- Importing texts and tables from spreadsheets

struct GoogleOAuth {
    std::string apiKey, secret, scope;
    int32_t authPort = 7896;
    std::string projectName, googleApiClientId;
    FIELDS(apiKey, secret, scope, authPort, projectName, googleApiClientId)
};

// What both importers below have in common. They name this struct in FIELDS_AFTER and list only
// their own members there.
struct GoogleSheetImporterBase {
    GoogleOAuth googleAuthentication;
    // Stays 0 until a time is put in.
    int64_t timeOfLastImportInTicks = 0;
    FIELDS(googleAuthentication, timeOfLastImportInTicks)
};

// Takes a single sheet, by id and name, where GoogleWorksheetImporter takes a list.
struct GoogleSFLocalisationImporter : GoogleSheetImporterBase {
    std::string localisationSheetId, localisationSheetName;
    // The default suits sheets with three columns that aren't languages.
    int32_t numNonLangColumns = 3;
    FIELDS_AFTER(GoogleSheetImporterBase, localisationSheetId, localisationSheetName, numNonLangColumns)
};

struct GoogleWorksheetImporter : GoogleSheetImporterBase {
    struct WorksheetDetails {
        std::string googleSheetName, googleSheetId, defaultWorksheetClass;
        FIELDS(googleSheetName, googleSheetId, defaultWorksheetClass)
    };
    // Each entry brings its own default class, while spreadsheetClass below is given once for the
    // importer.
    std::vector<WorksheetDetails> googleSheets;
    std::vector<std::string> ignoreWorksheets;
    std::string spreadsheetClass;
    bool saveToResources = true;
    FIELDS_AFTER(GoogleSheetImporterBase, googleSheets, ignoreWorksheets, spreadsheetClass, saveToResources)
};

// What a table's record says in its ATTRIBUTES.
struct GoogleWorksheetAttribute {  // said of the record
    std::string name;
    // Not owned; null as long as no type is given.
    const Type* type = nullptr;  // of a row
};
struct GoogleFieldNameAttribute {
    std::string name;  // of the field's column
};
// Holds no data: being there is all it says.
struct GoogleDefaultColumnAttribute {};
