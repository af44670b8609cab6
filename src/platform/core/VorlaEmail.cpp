/*
 * Fills in an e-mail and asks the phone to open its composer on it. The overloads all end in the
 * string version of SendWithMetadata, after any map has been turned into JSON. That one writes
 * device facts and metadata to a file in the data folder, if either is wanted, and gives the
 * composer its path along with the text. The file has a fixed name, so each mail with an
 * attachment replaces the file of the one before.
 */
#include "platform/core/VorlaEmail.h"

#include "engine/base/Json.h"
#include "engine/device/HostInfo.h"
#include "engine/scene/World.h"
#include "phone/MailComposer.h"
#include "phone/Phone.h"
#include "platform/core/VorlaCore.h"
#include "platform/core/VorlaSystem.h"

namespace {

constexpr const char* k_shaderLevel = "35";  // OpenGL ES 3

std::string PathOf(const std::string& filename) { return TheHost().dataFolder + "/" + filename; }

}  // namespace

VorlaEmail::EmailStatus VorlaEmail::Send(const std::string& sEmailAddress, const std::string& sSubject,
                                         const std::string& sBody, bool bIncludeDeviceDetails) {
    // With empty metadata, bIncludeDeviceDetails alone decides whether there is an attachment.
    return SendWithMetadata(sEmailAddress, sSubject, sBody, std::string(), bIncludeDeviceDetails);
}

VorlaEmail::EmailStatus VorlaEmail::Send(const std::string& sEmailAddress, const std::string& sSubject,
                                         const ValueMap& jsonBody, bool bIncludeDeviceDetails) {
    return Send(sEmailAddress, sSubject, ToJson(jsonBody), bIncludeDeviceDetails);
}

VorlaEmail::EmailStatus VorlaEmail::SendWithMetadata(const std::string& sEmailAddress, const std::string& sSubject,
                                                     const std::string& sBody, const ValueMap& jsonMetadata,
                                                     bool bIncludeDeviceDetails) {
    return SendWithMetadata(sEmailAddress, sSubject, sBody, ToJson(jsonMetadata), bIncludeDeviceDetails);
}

VorlaEmail::EmailStatus VorlaEmail::SendWithMetadata(const std::string& sEmailAddress, const std::string& sSubject,
                                                     const std::string& sBody, const std::string& sMetadata,
                                                     bool bIncludeDeviceDetails) {
    MailComposer::Mail mail{.address = sEmailAddress, .subject = sSubject, .body = sBody};
    if (bIncludeDeviceDetails || !sMetadata.empty()) {
        // The file must be complete before Open gets its path. If writing it throws, the exception
        // leaves from here and no window is asked for. Device facts come first and the metadata
        // follows directly, with nothing put between them.
        CreateTextAttachment(k_sMetadataFilename,
                             (bIncludeDeviceDetails ? GetDeviceDetailsMetadata() : "") + sMetadata);
        mail.attachment = PathOf(k_sMetadataFilename);
    }
    const bool isOpen = World::Current().Service<Phone>().Get<MailComposer>().Open(mail);
    return isOpen ? EmailStatus::kSent : EmailStatus::kEmailClientUnavailble;
}

std::string VorlaEmail::GetDeviceDetailsMetadata() {
    const HostInfo& host = TheHost();
    // The core count and the memory sizes go in as text. A host whose cpu is "A" with 8 cores is
    // listed as "A(x8)".
    return ToJson(ValueMap{{"manufacturer", host.maker},
                           {"model", host.model},
                           {"device", host.model},
                           {"os", host.system},
                           {"cpu", host.cpu + "(x" + std::to_string(host.cores) + ")"},
                           {"gpu", host.gpu},
                           {"sysmem", std::to_string(host.memory)},
                           {"graphicsmem", std::to_string(host.gpuMemory)},
                           {"shaderlevel", k_shaderLevel},
                           {"version", VorlaCore::GetBundleVersion()}});
}

void VorlaEmail::CreateTextAttachment(const std::string& sFilename, const std::string& sContents) {
    // FileDelete accepts a missing file, so the first mail works like the later ones.
    VorlaSystem::FileDelete(PathOf(sFilename));
    VorlaSystem::FileWriteAllText(PathOf(sFilename), sContents);
}
