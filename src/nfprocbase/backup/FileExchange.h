#pragma once

#include <string>
#include <vector>

#include "nfprocbase/backup/BackupArchive.h"

// Exchanges several files of the home folder as one: whenever the process dies or the disk refuses, the next start
// finds all of the old or all of the new. New files wait in "restore_new", old ones go to "restore_old" and stay there
// until the next exchange, which puts them into "restore_older/1", those of "1" into "2" and so on. A journal names the
// files while they move, and as long as it exists the exchange counts as not done.

[[nodiscard]] bool ExchangeFiles(const std::string& homeFolder, const BackupFiles& files,
                                 const std::vector<std::string>& namesToRemove);

// Before any settings are read. True when there was one.
bool UndoInterruptedExchange(const std::string& homeFolder);
