#pragma once

#include <string>

// The phone's sheet for telling others: it shows the words and copies them.
class ShareSheet {
public:
    virtual ~ShareSheet() = default;
    virtual void Share(const std::string& text, const std::string& picture) = 0;  // a texture, or none
    virtual bool IsVisible() const = 0;
};
