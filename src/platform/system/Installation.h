#pragma once

#include <string>

// Whether this program is the station's installed one, or somebody's own copy, and what follows from that.
namespace platform {

// The package puts the file "installed" beside its programs. It counts only when the administrator owns it, so a copy
// in a build folder is never installed, whatever else the machine has.
bool IsInstalled();

// The same for the code that asks, also when that is a library which somebody else's program has loaded.
bool IsModuleInstalled();

// An installed program that runs as the service's user or as the administrator: it shares /var/lib/corvex and
// /run/corvex with the service.
bool UsesStationFolders();

// Where programs keep the locks and memory that they share, until the computer restarts. No other user can write there,
// so none can hold a lock against us. Without "/" at its end.
std::string RuntimeFolder();

// Makes the first of the two for this user alone. The second is taken when somebody else has made the first.
std::string MakePrivateFolder(const std::string& wanted, const std::string& otherwise);

}  // namespace platform
