/*
 * Captures the screen as PNG. TakeScreenshot starts the coroutine Take, which has a temporary file
 * written, waits until it exists, renames it to its target and shrinks it if a limit is given.
 * SaveScreenshotToPhotoAlbum builds on that with a numbered name and a callback that hands the
 * picture to the album. TakeScreenshotBytes needs no file and works from the main thread's queue.
 * Shrinking goes through DownsampleImage in both cases.
 */
#include "platform/core/Screenshots.h"

#include <algorithm>
#include <filesystem>

#include "engine/base/Files.h"
#include "engine/base/Guard.h"
#include "engine/base/TextForms.h"
#include "engine/render/Graphics.h"
#include "engine/render/Texture.h"
#include "foundation/Guid.h"
#include "phone/Phone.h"
#include "phone/PhotoAlbum.h"
#include "platform/core/VorlaCore.h"
#include "platform/core/VorlaSystem.h"

namespace fs = std::filesystem;

namespace {

constexpr int k_attempts = 5;
// With 5 attempts of 5 s each, Take gives up after about 25 s.
constexpr double k_diskPatience = 5;  // s, for each

// Each mip level halves both sides, rounded down but never below 1: at level 1 a picture of 1081x1
// becomes 540x1.
std::shared_ptr<Texture> CopyOf(const Texture& picture, int mipLevel) {
    auto copy =
        std::make_shared<Texture>(std::max(1, picture.Width() >> mipLevel), std::max(1, picture.Height() >> mipLevel));
    copy->SetPixels(picture.ReadPixels(mipLevel));
    return copy;
}

// Only a view: the bytes must outlive it. A temporary passed in lasts until the end of the whole
// statement, which is enough for WriteFile.
std::string_view AsText(const std::vector<std::byte>& bytes) {
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

// The file appears when it is whole.
void CaptureTo(const std::string& path, int superSizeFactor) {
    const auto screen = Graphics::Current().Capture(superSizeFactor);
    if (!screen) return;
    // The lambda owns a copy of the pixels, as `screen` is gone from here by the time it may run.
    WriteLater(path, [path, picture = CopyOf(*screen, 0)] { WriteFile(path, AsText(picture->ToPng())); });
}

std::string UnusedPicture() {
    std::string path;
    do path = VorlaCore::GetGameStorageDirectory() + GUID::Generate().ToString() + ".png";
    while (fs::exists(path));
    return path;
}

// Text and callback are taken by value: the coroutine goes on after its caller has returned, when
// references would dangle.
Routine Take(std::string target, int maxImageSize, Screenshots::OnComplete onComplete, int superSizeFactor) {
    const std::string temporary = UnusedPicture();
    const auto now = [] { return World::Current().Time().real; };
    // The file's existence is the one sign of success, as CaptureTo reports nothing. It is tested
    // here too, so that no further attempt follows a successful one.
    for (int attempt = 0; attempt < k_attempts && !fs::exists(temporary); ++attempt) {
        CaptureTo(temporary, superSizeFactor);
        const double start = now();
        while (!fs::exists(temporary) && now() - start < k_diskPatience) co_await NextFrame();
    }
    if (!fs::exists(temporary)) {
        VorlaCore::Log("VorlaCore.TakeScreenshot: Failed to take screenshot after " + std::to_string(k_attempts) +
                       " attempts.");
        if (onComplete) onComplete();
        co_return;
    }
    std::error_code failed;
    // Both folders are the data folder, so the file needn't move to another place on disk. An
    // older picture at the target is replaced.
    fs::rename(temporary, target, failed);
    if (failed) {
        VorlaCore::LogError("No screenshot in " + target + ": " + failed.message());
        // May overwrite `failed`, since its message has been logged by now.
        fs::remove(temporary, failed);
        if (onComplete) onComplete();
        co_return;
    }
    co_await NextFrame();
    VorlaCore::Log("VorlaCore.TakeScreenshot: Screenshot taken " + target);
    if (maxImageSize > 0) {
        VorlaCore::Log("VorlaCore.TakeScreenshot: Resizing ... maxImageSize = " + std::to_string(maxImageSize) + " " +
                       target);
        Guarded("A smaller screenshot", nullptr, [&] { Screenshots::RestrictImageFileSize(target, maxImageSize); });
    }
    VorlaCore::Log("*** About to do screenshot callback ***");
    if (onComplete) onComplete();
}

}  // namespace

void Screenshots::TakeScreenshot(const std::string& sFilename, int maxImageSize, OnComplete onComplete,
                                 int superSizeFactor) {
    VorlaCore::Log("VorlaCore.TakeScreenshot", {"System"});
    VorlaCore::Get()->StartRoutine(Take(VorlaCore::GetPictureStorageDirectory() + "/" + sFilename, maxImageSize,
                                        std::move(onComplete), superSizeFactor));
}

void Screenshots::SaveScreenshotToPhotoAlbum(const std::string& sFilename, int maxImageSize, OnComplete onComplete) {
    const std::string name = CreateNumberedFilenameInPhotoStorage(sFilename);
    const auto save = [name, onComplete = std::move(onComplete)] {
        VorlaCore::Log("... Saving screenshot to photo album", {"System"});
        World::Current().Service<Phone>().Get<PhotoAlbum>().Save(VorlaCore::GetPictureStorageDirectory() + "/" + name,
                                                                 "image.png");
        if (onComplete) onComplete();
    };
    TakeScreenshot(name, maxImageSize, save, 2);
}

// Takes the highest number in use and adds one, without filling gaps: beside shot0001.png and
// shot0007.png, "shot.png" gives "shot0008.png". A folder that can't be read counts as empty and
// gives number 1.
std::string Screenshots::CreateNumberedFilenameInPhotoStorage(const std::string& sFilename) {
    const std::string base = fs::path(sFilename).stem(), extension = fs::path(sFilename).extension();
    int64_t highest = 0;
    std::error_code missing;
    for (const auto& file : fs::directory_iterator(VorlaCore::GetPictureStorageDirectory(), missing)) {
        const std::string name = file.path().filename();
        // The length is tested first because stem and extension could overlap, and the subtraction
        // below would then wrap around: "x.png.png" has the stem "x.png", with which the file
        // "x.png" begins while it also ends in ".png".
        if (name.size() < base.size() + extension.size() || !name.starts_with(base) || !name.ends_with(extension))
            continue;
        const std::string number = name.substr(base.size(), name.size() - base.size() - extension.size());
        // What has no number between stem and extension, such as shot.png itself, counts as 0.
        highest = std::max(highest, ParseInt64(number).value_or(0));
    }
    return FormatText("{0}{1:0000}{2}", {base, highest + 1, extension});
}

void Screenshots::TakeScreenshotBytes(std::function<void(const std::vector<std::byte>&)> onComplete, int maxImageSize) {
    VorlaCore::Log("VorlaCore.TakeScreenshotBytes", {"System"});
    VorlaCore::ExecuteOnMainThread([onComplete = std::move(onComplete), maxImageSize] {  // at the end of the frame
        VorlaCore::Log("VorlaCore.TakeScreenshotBytes reading screen pixels...");
        const auto screen = Graphics::Current().Capture();
        VorlaCore::Log("VorlaCore.TakeScreenshotBytes encoding to PNG...");
        // Without a capture the bytes stay empty. They then exceed no limit, so `screen` isn't
        // dereferenced below, and the callback gets the empty vector.
        std::vector<std::byte> png = screen ? screen->ToPng() : std::vector<std::byte>();
        VorlaCore::Log("VorlaCore.TakeScreenshotBytes checking max size...");
        if (maxImageSize != 0 && png.size() > static_cast<size_t>(maxImageSize)) {
            VorlaCore::Log("VorlaCore.TakeScreenshotBytes downsizing as byte length " + std::to_string(png.size()) +
                               " exceeds " + std::to_string(maxImageSize),
                           {"System"});
            png = DownsampleImage(*CopyOf(*screen, 0))->ToPng();  // the screen itself has no smaller copies
        }
        VorlaCore::Log("VorlaCore.TakeScreenshotBytes sending bytes...");
        onComplete(png);
    });
}

// Gives the file's size after the call, or 0 if there is no file. The new size isn't held against
// the limit again, so it may still be above it. Here a limit of 0 would shrink every file that
// isn't empty, which is why Take calls this only for limits above 0.
int64_t Screenshots::RestrictImageFileSize(const std::string& sImagePath, int64_t nMaxImageFileSize) {
    if (!VorlaSystem::FileExists(sImagePath)) {
        VorlaCore::LogError("Image file not found at " + sImagePath, {"System"});
        return 0;
    }
    const int64_t size = VorlaSystem::FileGetSize(sImagePath);
    if (size <= nMaxImageFileSize) return size;
    const auto picture = Texture::FromFile(sImagePath);
    VorlaCore::Log(FormatText("VorlaCore: resampling {0}x{1} image as file size too big ({2})",
                              {picture->Width(), picture->Height(), size}));
    const auto small = DownsampleImage(*picture);
    WriteFile(sImagePath, AsText(small->ToPng()));
    const int64_t newSize = VorlaSystem::FileGetSize(sImagePath);
    VorlaCore::Log(FormatText("VorlaCore: image resampled to {0}x{1}, file size now {2}",
                              {small->Width(), small->Height(), newSize}));
    return newSize;
}

// Reads mip level 1, so the picture must have one.
std::shared_ptr<Texture> Screenshots::DownsampleImage(const Texture& orgImage) {
    VorlaCore::Log("VorlaCore: downsampling using mipmap");
    return CopyOf(orgImage, 1);
}
