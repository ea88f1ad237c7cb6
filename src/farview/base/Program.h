#pragma once

#include <functional>
#include <memory>
#include <string>

#include "nfguipages/base/VoDivWindowParams.h"

namespace farview {

// Makes and opens a window on a connection; null when that fails. The first argument is the option text.
using WindowFactory =
    std::function<std::unique_ptr<nfgui::CVoDivWindowBase>(const std::string&, const nfgui::CVoDivWindowParams&)>;

// What start-up has found out, for whichever mode runs. Folders end with "/".
struct Program {
    std::string options;      // the command line, without a password
    std::string displayName;  // from the name of the program's file
    std::string homeFolder;   // the user's: settings of the connections, copies of presets
    // Folder and name of the program's own files, without an extension. They lie beside it where it may write there,
    // else in the home folder.
    std::string fileBase;
    WindowFactory openWindow;

    std::string GetOwnFolder() const;
    std::string GetCrashReportBase() const;
    std::string GetUrlPasswordFile() const { return fileBase + "_url_auth.ini"; }
    // Of the option "ini_file": without a value the program's own, and a bare name lies in its folder. Else empty.
    std::string GetChosenSettingsFile() const;
    // Of the option "AspectRatio_16by": how wide to draw text and cursors on a screen that stretches its pixels.
    float GetWidthScale() const;
};

}  // namespace farview
