#pragma once

#include <string>

// The program's own settings file: the program's path with the extension ".ini", unless another one was chosen. A null
// section means "Default".

int ReadIniInt(int defaultValue, const char* section, const char* key);
std::string ReadIniString(const std::string& defaultText, const char* section, const char* key);

// False when the file could not be written and is as it was.
bool WriteIniInt(int value, const char* section, const char* key);

// Another file, with its sections named in the same way.
int ReadIniIntFromFile(const std::string& file, int defaultValue, const char* section, const char* key);
std::string ReadIniStringFromFile(const std::string& file, const std::string& defaultText, const char* section,
                                  const char* key);
bool WriteIniIntToFile(const std::string& file, int value, const char* section, const char* key);
// A null text deletes the key, which brings the default back.
bool WriteIniStringToFile(const std::string& file, const char* text, const char* section, const char* key);

// For the whole process, before other threads use settings. An installed program cannot write beside itself and chooses
// a file in its state folder.
void SetIniFile(const std::string& path);

std::string GetIniFile();                            // the one in use
std::string GetIniSectionName(const char* section);  // as it stands in the file

// --- Idle: no program switches these on ---

bool WriteIniString(const char* text, const char* section, const char* key);

// A missing key is written with its default, for the operator to find and change.
int ReadIniIntOrWriteDefault(int defaultValue, const char* section, const char* key);
std::string ReadIniStringOrWriteDefault(const std::string& defaultText, const char* section, const char* key);

void SetIniFileFromModule(const std::string& modulePath);  // the file beside that program or library
void SetIniSectionSuffix(const std::string& suffix);       // added to every section name
