#pragma once

class CNfParameter;
class CNfParameterCallback;

// What a parameter asks of the tree that it stands in.
class CNfParameterTree {
public:
    virtual ~CNfParameterTree() = default;

    // True for a copy of an engine's tree on a client.
    virtual bool IsMirror() = 0;
    // Passes a notification on to the object clients of the tree.
    virtual void NotifyObjectClients(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) = 0;
    // An operator is about to change a preset parameter: keeps the settings in use as the backup preset when this is
    // the first change since a preset was loaded.
    virtual void BeforeClientChange(CNfParameter* parameter, CNfParameterCallback* sender, int setFlags) = 0;
    // He has changed it, and nobody was told yet.
    virtual void OnClientChange(CNfParameter* parameter) = 0;
    // A value has changed and everyone was told; the kind is Changed or ClientChanged.
    virtual void AfterChange(CNfParameter* parameter, CNfParameterCallback* sender, int kind) = 0;
    virtual CNfParameter* FindByIndex(int index) = 0;
    virtual void OnParameterDestroyed(CNfParameter* parameter) = 0;
};
