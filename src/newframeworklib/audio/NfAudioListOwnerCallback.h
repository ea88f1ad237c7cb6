#pragma once

class CNfAudioSet;

// The tree that owns the audio lists hears what changed about a set. Never called on an audio thread.
class CNfAudioListOwnerCallback {
public:
    virtual ~CNfAudioListOwnerCallback() = default;
    virtual void OnAudioSetTitleChanged(CNfAudioSet*) {}
    virtual void OnAudioSetMetadataChanged(CNfAudioSet*) {}
    virtual void OnAudioSetStatusChanged(CNfAudioSet*) {}
};
