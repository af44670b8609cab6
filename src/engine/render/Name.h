#pragma once

#include <string>
#include <string_view>

// The name of a shader value, kept as a number: drawing never compares text.
// Hold one in a static where a frame uses it: `static const Name k_colour("_Color");`
class Name {
public:
    Name(std::string_view text);
    Name(const char* text) : Name(std::string_view(text)) {}
    Name(const std::string& text) : Name(std::string_view(text)) {}

    static Name At(int index) { return Name(index); }

    const std::string& Text() const;
    int Index() const { return m_index; }
    bool operator==(const Name&) const = default;

private:
    explicit Name(int index) : m_index(index) {}

    int m_index;
};
