#pragma once

#include "nfguilib/messages/AsyncMessageServer.h"

namespace nfgui {

// Carries work from any thread to the GUI thread, in the order of posting. It needs a GUI session but no window. What
// is still on its way when the relay is deleted is dropped, so a task may use the object that the relay is a member of:
//
//     void OnSendProgress(int done) override {  // on a link thread
//         relay_.PostTask([this, done] { ShowProgress(done); });
//     }
//
// Make and delete it on the GUI thread, and unsubscribe from the other threads first. Tasks also run inside modal
// boxes. For parameters, cores, trees and files there are the ready-made watchers of GuiWatch.h.
class CGuiRelay : public CAsyncMessageServer {
public:
    CGuiRelay() { OpenForMessages(); }

    void DropPending() { OpenForMessages(); }  // GUI thread
};

}  // namespace nfgui
