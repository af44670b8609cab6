#pragma once

#include <string>

#include "engine/base/Value.h"

// Opens the phone's window for a new e-mail, filled in. Facts about the device
// and what else a reader must know go along as a file.
struct VorlaEmail {
    enum class EmailStatus { kSent, kEmailClientUnavailble };  // sent: the window was asked for

    static EmailStatus Send(const std::string& sEmailAddress, const std::string& sSubject, const std::string& sBody,
                            bool bIncludeDeviceDetails);
    static EmailStatus Send(const std::string& sEmailAddress, const std::string& sSubject, const ValueMap& jsonBody,
                            bool bIncludeDeviceDetails);
    static EmailStatus SendWithMetadata(const std::string& sEmailAddress, const std::string& sSubject,
                                        const std::string& sBody, const std::string& sMetadata,
                                        bool bIncludeDeviceDetails);
    static EmailStatus SendWithMetadata(const std::string& sEmailAddress, const std::string& sSubject,
                                        const std::string& sBody, const ValueMap& jsonMetadata,
                                        bool bIncludeDeviceDetails);

    static std::string GetDeviceDetailsMetadata();                                                 // JSON
    static void CreateTextAttachment(const std::string& sFilename, const std::string& sContents);  // throws

    static constexpr const char* k_sMetadataFilename = "metadata.txt";  // in the data folder, where it stays
};
