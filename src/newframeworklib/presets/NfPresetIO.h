#pragma once

class CNfParameterCallback;
class CNfParameterList;
class CVirtualPreset_file;

// Parameters into the section of a preset file, and back.
class CNfPresetIO {
public:
    static bool Write(CVirtualPreset_file& file, const char* section, const CNfParameterList& list);
    // A parameter that the file does not name gets its default: an old preset means the settings of its time. False
    // without the section.
    static bool Read(CVirtualPreset_file& file, const char* section, CNfParameterList& list,
                     CNfParameterCallback* sender);
};
