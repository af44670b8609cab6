#pragma once

#include <string>

// The pictures that the phone's owner sees beside his own photos.
class PhotoAlbum {
public:
    virtual ~PhotoAlbum() = default;
    virtual void Save(const std::string& file, const std::string& title) = 0;  // keeps a copy
};
