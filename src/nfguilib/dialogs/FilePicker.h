#pragma once

#include <string>

namespace nfgui {

class CPhysicalWindow;

// The modal dialog that asks for a file to open, a file to write or a folder.
//
//     const std::string path = CFilePicker{.mode = CFilePicker::Mode::Save, .title = "Backup", .defaultExtension =
//     "zip",
//                                          .filter = "Archives;*.zip|All files;*.*", .owner = &window}.Pick();
struct CFilePicker {
    enum class Mode {
        Open,    // the file exists
        Save,    // its folder exists, and the user has agreed to replace a file of that name
        Folder,  // it exists, and the path ends with "/"
    };

    std::string Pick() const;  // an absolute path; empty when the user gave up

    Mode mode = Mode::Open;
    std::string title;
    std::string defaultExtension;  // without the dot; added to a name that has none
    std::string initialPath;       // a name, a folder or both; without a folder it starts in the user's documents
    std::string filter;
    CPhysicalWindow* owner = nullptr;
};

}  // namespace nfgui
