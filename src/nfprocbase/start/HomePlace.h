#pragma once

#include <string>

class CNfProcBaseInitStruct;

// Where this copy of the program keeps its files, and the name that begins them. Two copies of one place exclude each
// other; the option "ini_base=/data/unit7" gives a copy a place of its own.
struct NfHomePlace {
    std::string folder;  // with "/" at its end
    std::string uniqueName;
};

struct NfHomePlaceSource {
    std::string commandLine;
    std::string iniFolder;  // from the program's settings file: "exe", "localappdata", "appdata" or a folder
    std::string programBaseName;
    std::string hostName;
};

// The folder is made when it is missing.
NfHomePlace FindHomePlace(const CNfProcBaseInitStruct& setup, const NfHomePlaceSource& source);

// "Corvex_svc2" is the second "Corvex": "Corvex_2".
std::string ProgramBaseName(const std::string& programPath);
