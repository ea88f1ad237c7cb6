#include "platform/system/SleepWatch.h"

#include <cstdint>
#include <string_view>

#include <fcntl.h>
#include <systemd/sd-bus.h>
#include <unistd.h>

#include "platform/threads/Event.h"

namespace platform {
namespace {

constexpr uint64_t kAnswerLimitUs = 1'000'000;
constexpr char kLoginManager[] = "org.freedesktop.login1";
constexpr char kLoginManagerPath[] = "/org/freedesktop/login1";
constexpr char kLoginManagerInterface[] = "org.freedesktop.login1.Manager";

// Any user of the computer may send a signal of this name.
bool IsFromLoginManager(sd_bus_message* message) {
    sd_bus_creds* owner = nullptr;
    if (sd_bus_get_name_creds(sd_bus_message_get_bus(message), kLoginManager, SD_BUS_CREDS_UNIQUE_NAME, &owner) < 0) {
        return false;
    }
    const char* name = nullptr;
    const char* const sender = sd_bus_message_get_sender(message);
    const bool isTrue = sd_bus_creds_get_unique_name(owner, &name) >= 0 && sender && std::string_view(sender) == name;
    sd_bus_creds_unref(owner);
    return isTrue;
}

}  // namespace

struct CSleepWatch::Link {
    static int OnSignal(sd_bus_message* message, void* watch, sd_bus_error*) {
        int isGoingToSleep = 0;
        if (IsFromLoginManager(message) && sd_bus_message_read(message, "b", &isGoingToSleep) > 0) {
            static_cast<CSleepWatch*>(watch)->OnAnnouncement(isGoingToSleep != 0);
        }
        return 0;
    }
};

bool CSleepWatch::Connect(CEvent& wake) {
    Disconnect();
    if (sd_bus_open_system(&bus_) < 0) return false;
    sd_bus_set_method_call_timeout(bus_, kAnswerLimitUs);
    if (sd_bus_match_signal(bus_, nullptr, kLoginManager, kLoginManagerPath, kLoginManagerInterface, "PrepareForSleep",
                            Link::OnSignal, this) < 0) {
        Disconnect();
        return false;
    }
    wake_ = &wake;
    wake_->AttachDescriptor(sd_bus_get_fd(bus_), kReadable);
    HoldSleep();
    return true;
}

void CSleepWatch::Disconnect() {
    LetSleep();
    if (wake_) wake_->DetachDescriptor(sd_bus_get_fd(bus_));
    wake_ = nullptr;
    bus_ = sd_bus_close_unref(bus_);
}

bool CSleepWatch::Serve() {
    int result = 0;
    do {
        result = sd_bus_process(bus_, nullptr);
    } while (result > 0);
    if (result < 0) Disconnect();
    return result == 0;
}

void CSleepWatch::OnAnnouncement(bool isGoingToSleep) {
    callback_(isGoingToSleep);
    if (isGoingToSleep) {
        LetSleep();
    } else {
        HoldSleep();
    }
}

// Without the right to it the news still comes, only perhaps too late.
void CSleepWatch::HoldSleep() {
    if (holdingDescriptor_ >= 0) return;
    sd_bus_message* reply = nullptr;
    int descriptor = -1;
    if (sd_bus_call_method(bus_, kLoginManager, kLoginManagerPath, kLoginManagerInterface, "Inhibit", nullptr, &reply,
                           "ssss", "sleep", "Corvex", "Stops the sound devices first", "delay") >= 0 &&
        sd_bus_message_read(reply, "h", &descriptor) > 0) {
        holdingDescriptor_ = fcntl(descriptor, F_DUPFD_CLOEXEC, 0);  // the message closes its own
    }
    sd_bus_message_unref(reply);
}

void CSleepWatch::LetSleep() {
    if (holdingDescriptor_ >= 0) close(holdingDescriptor_);
    holdingDescriptor_ = -1;
}

}  // namespace platform
