// Nothing in the game uses this yet: for players who keep or share pictures of their race.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

class Texture;

// Pictures of the screen, as PNG files in the folder for pictures or as bytes. They are encoded beside the
// frames. A size limit is in bytes, 0 is none; what exceeds it is halved in width and height, once.
struct Screenshots {
    using OnComplete = std::function<void()>;  // also after a failure: then the file is missing. May be none

    // `superSizeFactor` times as large as the screen.
    static void TakeScreenshot(const std::string& sFilename, int maxImageSize, OnComplete onComplete,
                               int superSizeFactor);
    // Under the next free number, in the phone's album as well.
    static void SaveScreenshotToPhotoAlbum(const std::string& sFilename, int maxImageSize, OnComplete onComplete);
    static std::string CreateNumberedFilenameInPhotoStorage(
        const std::string& sFilename);  // "shot.png": "shot0001.png"
    static void TakeScreenshotBytes(std::function<void(const std::vector<std::byte>& png)> onComplete,
                                    int maxImageSize);

    static int64_t RestrictImageFileSize(const std::string& sImagePath, int64_t nMaxImageFileSize);  // gives its size
    static std::shared_ptr<Texture> DownsampleImage(const Texture& orgImage);
};
