#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "nfcommonlib/archive/ZipHandle.h"

// Collects files into one archive as a small text file tells. Each of its lines may hold:
//
//     in="%localappdata%\Corvex\log\*.txt" destfolder=logs/
//     destination="%desktop%\logs_%time%.zip" open_in_explorer
//
// "in" takes sub-folders too. The last destination counts.
class CZipScript {
public:
    virtual ~CZipScript() = default;

    struct Output {
        bool debugConsole = false;
        bool standardOutput = false;
    };
    void SetOutput(const Output& output) { output_ = output; }  // where the messages go

    // Runs the script that the option "zipscript" names. True when an archive was written, whatever became of single
    // files.
    [[nodiscard]] bool RunFromCommandLine(std::string_view commandLine);
    [[nodiscard]] bool RunScript(const std::string& scriptFile);

    void Print(const char* format, ...) __attribute__((format(printf, 2, 3)));

private:
    struct Source {
        std::string in;
        std::string destFolder;
    };
    struct Script {
        std::vector<Source> sources;
        std::string destination;
        bool openFolder = false;
    };

    void BuildVariables();
    std::string ReplaceVariables(std::string text) const;
    void ReadLine(std::string_view line, Script& script);
    bool WriteArchive(const Script& script);
    void AddFiles(const ZipHandle& zip, const Source& source, const std::string& archive);
    void OpenFolder(const std::string& folder);

    Output output_;
    std::vector<std::pair<std::string, std::string>> variables_;
};
