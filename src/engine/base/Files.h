#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// Whole files, as the game keeps them in its data folder. What goes wrong is
// written to the log, and the game runs on without the file.

// None when it is missing (which nobody logs) or can't be read.
std::optional<std::string> ReadFile(const std::string& path);

// Disks take up to 40 ms to write a file: too long for a frame. A thread of its own does such work
// in the order asked for. Make the text first, for the work must touch nothing of the world.
// ReadFile waits for work on its own path; whoever looks at files in another way, deletes them,
// forks, or tells others that something is saved calls FinishWriting first.
void WriteLater(const std::string& path, std::function<void()> work);
void FinishWriting();

enum class FileAccess { Everybody, OwnerOnly };

// Written beside the old file and then swapped in, so that a full disk or a
// crash leaves the old one whole. A vanished folder is made again.
bool WriteFile(const std::string& path, std::string_view content, FileAccess access = FileAccess::Everybody);

// Files that only make sense together, such as money and what was bought with it: after a crash at any
// moment all of them are new, or none. `mark` names a file that exists while they are swapped in. Whoever
// reads them calls FinishTogether first, which does what a crash has left undone.
struct NewFile {
    std::string path, content;
    FileAccess access = FileAccess::Everybody;
    std::string beside = {};  // where it is written first; none given: a name of its own
    std::string old = {};     // where the replaced file is kept, if anywhere
};
bool WriteTogether(const std::string& mark, const std::vector<NewFile>& files);
void FinishTogether(const std::string& mark);
