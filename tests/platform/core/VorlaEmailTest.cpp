/*
 * Sends mail through the phone service and checks what arrived there: metadata is written to
 * metadata.txt, and the path of that file goes along as the attachment.
 */
#include <gmock/gmock.h>

#include "engine/base/Json.h"
#include "phone/Phone.h"
#include "platform/TestPhone.h"
#include "platform/core/VorlaCore.h"
#include "platform/core/VorlaEmail.h"

namespace {

using Status = VorlaEmail::EmailStatus;

TEST(VorlaEmail, CarriesDeviceAndMetadataAsAFile) {
    const TestPhone phone;
    World world;
    // Mail goes out some frames later, so one second is stepped, ten frames of 0.1, before the
    // newest entry is taken.
    const auto lastMail = [&] {
        for (int i = 0; i < 10; ++i) world.Frame(0.1);
        return world.Service<Phone>().Logged("Mail").back();
    };
    EXPECT_EQ(VorlaEmail::Send("a@example.com", "Hello", "Words", false), Status::kSent);
    EXPECT_EQ(lastMail()["attachment"].AsText(), "");
    EXPECT_FALSE(phone.Has("metadata.txt"));

    VorlaEmail::SendWithMetadata("a@example.com", "Hello", "Words", "M", true);
    EXPECT_EQ(phone.Read("metadata.txt"), VorlaEmail::GetDeviceDetailsMetadata() + "M");
    EXPECT_EQ(lastMail()["attachment"].AsText(), phone.File("metadata.txt"));

    // Without the device details the file holds the map alone, as JSON, in place of the earlier
    // text.
    VorlaEmail::SendWithMetadata("a@example.com", "Hello", "Words", ValueMap{{"stage", 3}}, false);
    EXPECT_EQ(phone.Read("metadata.txt"), ToJson(ValueMap{{"stage", 3}}));

    world.Service<Phone>().SetNext("Mail.Open", "fail");
    EXPECT_EQ(VorlaEmail::Send("a@example.com", "Hello", "Words", false), Status::kEmailClientUnavailble);
}

}  // namespace
