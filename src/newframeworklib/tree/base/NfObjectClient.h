#pragma once

#include "newframeworklib/params/NfParameterCallback.h"
#include "newframeworklib/texts/NfTitle.h"

class CNfAudioSet;
class CNfVis;

// Follows a whole tree: every notification of every parameter, and the notices below. Connections of remote clients and
// the pages of the GUI are such clients.
class CNfObjectClient : public CNfParameterCallback {
public:
    void NfParameterCallback(CNfParameterCallback*, CNfParameter*, int, void*) override {}

    virtual void OnConnectionLost() {}
    virtual void OnInstanceTitleChanged(int /*instance*/, const CNfTitle&) {}
    virtual void OnCoreTitleChanged(int /*instance*/, int /*core*/, const CNfTitle&) {}
    virtual void OnVisListTitleChanged(int /*list*/, const CNfTitle&) {}
    virtual void OnAudioListTitleChanged(int /*list*/, const CNfTitle&) {}
    virtual void OnAudioSetTitleChanged(CNfAudioSet*) {}
    virtual void OnAudioSetMetadataChanged(CNfAudioSet*) {}
    virtual void OnAudioSetStatusChanged(CNfAudioSet*) {}
    virtual void OnVisGraphDataListTitleChanged(CNfVis*, int /*list*/) {}
};
