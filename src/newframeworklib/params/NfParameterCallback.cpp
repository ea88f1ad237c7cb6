#include "newframeworklib/params/NfParameterCallback.h"

#include "newframeworklib/params/NfLocks.h"

CNfParameterCallbackList::CNfParameterCallbackList() : listeners_(NfCallbackListLock()) {}

void CNfParameterCallbackList::AddCallback(CNfParameterCallback* callback) {
    if (listeners_.Add(callback) && callback->CountsAsClient()) ChangeClientCount(1);
}

void CNfParameterCallbackList::RemoveCallback(CNfParameterCallback* callback) {
    if (listeners_.Remove(callback) && callback->CountsAsClient()) ChangeClientCount(-1);
}

void CNfParameterCallbackList::ChangeClientCount(int by) {
    clientCount_ += by;
    OnClientCountChanged();
}
