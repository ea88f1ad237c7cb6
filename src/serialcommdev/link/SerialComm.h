#pragma once

#include <atomic>
#include <mutex>
#include <string>
#include <string_view>

#include "nfcommonlib/threads/SimpleThread.h"
#include "platform/serial/SerialPort.h"

namespace serialcommdev {

// A serial line with a thread that hands over whatever arrives. One thread opens and closes it; any may write.
// A derived class calls Close in its destructor.
class CSerialComm : private CSimpleThreadHandler {
public:
    struct OpenRequest {
        int portNumber = 0;               // "COM<n>", unless there is a name
        std::string portName;             // of the table in platform/serial, or a device
        std::string mode = "9600,n,8,1";  // only the rate counts: the line is always 8N1 without flow control
    };

    ~CSerialComm() override { Close(); }

    [[nodiscard]] bool Open(const OpenRequest& request);
    void Close();
    bool IsLost() const { return isLost_; }  // the device has gone since Open; nothing passes any more

    [[nodiscard]] bool Write(std::string_view bytes);
    // For a process that is about to die: gives up rather than wait for another writer or for room.
    [[nodiscard]] bool WriteWithoutWaiting(std::string_view bytes);

    // --- Idle: no program switches these on ---
    const std::string& GetOpenError() const { return openError_; }  // empty when the port itself was not to be had

protected:
    // On the reader's thread.
    virtual void OnReceive(std::string_view /*bytes*/) {}
    virtual void OnLost() {}

private:
    void ThreadProc(CSimpleThread& thread) override;

    std::mutex writeLock_;  // also held while the port opens and closes
    platform::CSerialPort port_;
    std::string openError_;
    std::atomic<bool> isClosing_{false}, isLost_{false};
    CSimpleThread thread_{"CSerialComm::thread", this};
};

}  // namespace serialcommdev
