#pragma once

#include <atomic>
#include <string>
#include <vector>

#include "newframeworklib/params/NfParameterCallback.h"

class CNfBuilder;
class CNfPbAudioList;
struct CNfPbAudioCh;

// The factory's trims of the sound device's channels, on a page that a remote GUI shows only with "factorycal". They
// belong to this unit's converters, so they have a file of their own that no preset or backup touches.
class CCorvexCalibration : private CNfParameterCallback {
public:
    void Declare(CNfBuilder& tree, const CNfPbAudioList& channels);
    void Load(const std::string& homeFolder);  // when the tree is complete, before audio starts
    void SaveChanges();                        // twice a second and at the end; tries again when the disk refuses

private:
    struct Trim {
        CNfPbAudioCh* channel;
        CNfParameter* parameter;  // owned by the tree
    };

    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return "CCorvexCalibration"; }

    std::vector<Trim> trims_;
    std::string path_;
    std::atomic<bool> hasChanged_{false};
};
