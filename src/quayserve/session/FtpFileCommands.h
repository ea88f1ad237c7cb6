#pragma once

#include <string>

#include "quayserve/session/FtpDialogue.h"

namespace quayserve {

// The commands that look at files and folders or change them, without a data connection. Each takes the command's
// argument and answers the client.
class CFtpFileCommands {
public:
    explicit CFtpFileCommands(CFtpDialogue& dialogue) : dialogue_(dialogue) {}

    void ChangeDirectory(const std::string& argument);
    void Size(const std::string& argument);
    void ModificationTime(const std::string& argument);  // "YYYYMMDDhhmmss PATH" sets it
    void Delete(const std::string& argument);
    void RenameFrom(const std::string& argument);
    void RenameTo(const std::string& argument);
    void MakeDirectory(const std::string& argument);
    void RemoveDirectory(const std::string& argument);
    void Forget() { renameSource_.clear(); }  // when the user leaves

private:
    std::optional<platform::FileInfo> RequireFile(Permission permission, const std::string& path);
    const CFtpMountNode& Mounts() const { return dialogue_.user->mounts; }

    CFtpDialogue& dialogue_;
    std::string renameSource_;
};

}  // namespace quayserve
