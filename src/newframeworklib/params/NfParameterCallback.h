#pragma once

#include "newframeworklib/params/NfListenerList.h"

class CNfParameter;

// What a notification is about. The numbers are used by both ends of the remote link.
namespace NfKind {
enum : int {
    BeforeChange = 0,
    BeforeClientChange = 1,  // "client": the change was made by an operator or a remote client
    Changed = 2,             // without a parameter: some parameters of this owner changed
    ClientChanged = 3,       // likewise; data: not null if a daypart, contact, script or web address made it
    GrayChanged = 4,         // the grey state may have changed
    ModifiedChanged = 5,
    ListChanged = 6,  // the choices, the range or the whole parameter changed
    Command = 7,      // a command or text parameter was run; data: const char* or null
    TitleChanged = 8,
    Loaded = 9,  // settings have been loaded: once per parameter, then once per callback without a parameter
    ClientsChanged = 10,
    ColourChanged = 11,
    ProtectedChanged = 12,
    AuxBytesChanged = 13,
    CoreDescribed = 15,  // to the owner, without a parameter; data: the core's CNfCoreDescriptorCallbackList*
};
}

// Everyone who declares or watches parameters. Called on the thread that made the change, without a lock held.
class CNfParameterCallback {
public:
    virtual ~CNfParameterCallback() = default;

    // Source (who made the change) and parameter may be null.
    virtual void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) = 0;
    virtual const char* GetCallbackName() { return ""; }  // idle: for whoever debugs a list of watchers
    // True for widgets: their presence makes a parameter a watched one.
    virtual bool CountsAsClient() { return false; }
};

// The watchers of one parameter, besides its owner. Null is ignored; nobody is entered twice.
class CNfParameterCallbackList {
public:
    void AddCallback(CNfParameterCallback* callback);
    void RemoveCallback(CNfParameterCallback* callback);  // see CNfListenerListBase on waiting
    int GetClientCount() const { return clientCount_.load(std::memory_order_acquire); }

protected:
    CNfParameterCallbackList();
    ~CNfParameterCallbackList() = default;

    void ChangeClientCount(int by);
    // A callback that counts as a client came or went.
    virtual void OnClientCountChanged() {}

    CNfListenerList<CNfParameterCallback> listeners_;

private:
    std::atomic<int> clientCount_{0};
};
