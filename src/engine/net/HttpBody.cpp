/*
 * Turns a value, form fields or files into the bytes of a request body, paired with the content
 * type that tells the other side how to read them; the three builders share no state.
 */
#include <algorithm>

#include "engine/base/Codes.h"
#include "engine/base/Json.h"
#include "engine/net/Http.h"

HttpBody JsonBody(const Value& value) { return {"application/json", ToJson(value)}; }

HttpBody FormBody(const OrderedMap<std::string, std::string>& fields) {
    HttpBody body{"application/x-www-form-urlencoded", {}};
    for (const auto& [name, value] : fields) {
        // Each pair leaves at least its "=", so even after a field with neither name nor value the
        // next one gets its "&".
        if (!body.bytes.empty()) body.bytes += '&';
        body.bytes += ToUrl(name) + "=" + ToUrl(value);
    }
    return body;
}

namespace {

// A name stands in quotes on a line of its own, and must not get out.
std::string Quoted(std::string_view name) {
    std::string quoted = "\"";
    for (const char c : name) quoted += c == '"' ? "%22" : c == '\r' ? "%0D" : c == '\n' ? "%0A" : std::string(1, c);
    return quoted + '"';
}

}  // namespace

HttpBody MultipartBody(const OrderedMap<std::string, std::string>& fields, const std::vector<HttpFile>& files) {
    // The boundary must stand nowhere inside.
    std::string boundary = "monster-trucks-form";
    const auto isInside = [&](const std::string& bytes) { return bytes.find(boundary) != bytes.npos; };
    // Each round makes the boundary two characters longer, so the search ends at the latest when
    // it outgrows the contents. From 19 characters the first round adds "-u", for 20 % 26 is 20,
    // and a second one "-w".
    while (std::ranges::any_of(fields, [&](const auto& field) { return isInside(field.second); }) ||
           std::ranges::any_of(files, [&](const HttpFile& file) { return isInside(file.bytes); })) {
        boundary += '-';
        boundary += static_cast<char>('a' + boundary.size() % 26);
    }
    std::string bytes;
    const auto add = [&](const std::string& head, const std::string& content) {
        bytes += "--" + boundary + "\r\nContent-Disposition: form-data; " + head + "\r\n\r\n" + content + "\r\n";
    };
    for (const auto& [name, value] : fields) add("name=" + Quoted(name), value);
    for (const HttpFile& file : files) {
        add("name=" + Quoted(file.field) + "; filename=" + Quoted(file.fileName) +
                "\r\nContent-Type: application/octet-stream",
            file.bytes);
    }
    // The last boundary ends in two more dashes; without fields and files it is the whole body.
    return {"multipart/form-data; boundary=" + boundary, bytes + "--" + boundary + "--\r\n"};
}
