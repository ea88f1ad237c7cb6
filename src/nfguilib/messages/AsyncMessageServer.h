#pragma once

#include <functional>
#include <memory>

namespace nfgui {

class CAsyncMessageClient;

// How other threads hand work to the GUI thread; every physical window is such a way. Tasks of one thread run in the
// order in which it posted them. What is posted while the server is closed, or waits when it closes, never runs.
class CAsyncMessageServer {
public:
    CAsyncMessageServer();
    virtual ~CAsyncMessageServer();
    CAsyncMessageServer(const CAsyncMessageServer&) = delete;
    CAsyncMessageServer& operator=(const CAsyncMessageServer&) = delete;

    // Any thread. False when it is closed.
    bool PostTask(std::function<void()> task) const;

    // --- Idle: no program switches these on --------------------------------------------------------------------------
    static void AsyncMessageClientDestroying(CAsyncMessageClient& client);  // see idle/AsyncMessage.h

protected:
    // GUI thread.
    void OpenForMessages();
    void CloseForMessages();

private:
    friend class CAsyncMessageClient;
    struct Gate;
    const std::shared_ptr<Gate> gate_;
};

}  // namespace nfgui
