#pragma once

#include <string>

namespace quayserve {

enum class FtpEvent : int {
    // Questions before an act.
    MayDownload = 13243233,
    MayUpload = 13243234,
    MayDelete = 13243235,
    MayRenameFrom = 13243236,
    MayRenameTo = 13243237,  // second path: the old name
    MayCreateFolder = 13243239,
    // News. For renaming the paths are the old and the new one; both are the old one when it has failed. An upload that
    // never began is told as one too: the file, if there is any, is whole.
    AboutToRename = 13243238,
    Renamed = 13243240,
    Deleted = 13243241,
    Uploaded = 13243242,
    FolderCreated = 13243243,
};

// The owner of the served files. Called on the threads of the connections, one at a time, with local paths; a path is
// empty when the client has named something that lies in no mounted folder.
class CQuayserve_Callback {
public:
    // False refuses what a question asks; for news the answer does not count.
    virtual bool OnFtpEvent(FtpEvent event, const std::string& path, const std::string& secondPath) = 0;

protected:
    ~CQuayserve_Callback() = default;
};

}  // namespace quayserve
