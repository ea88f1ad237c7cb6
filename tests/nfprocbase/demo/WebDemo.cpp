// Serves the web pages of a small engine without sound: web_demo FOLDER [PORT] [SECONDS]. To look at them in a browser.

#include <cstdio>
#include <cstdlib>

#include "nfprocbase/DemoHost.h"
#include "platform/Clock.h"

namespace {

class CDemoAlarms : public CNfPbHttpStatus_Alarms {
public:
    explicit CDemoAlarms(CDemoHost& host) : host_(host) {}
    bool IsActive() override { return isActive_; }
    std::vector<CNfParameter*> GetAlarms() override {
        if (!isActive_) return {};
        return {host_.status.FindStatusParameter("status_ram_trap"),
                host_.status.FindStatusParameter("status_cpu_trap")};
    }
    void Acknowledge() override { isActive_ = false; }

private:
    CDemoHost& host_;
    std::atomic<bool> isActive_{true};
};

}  // namespace

int main(int count, char** arguments) {
    if (count < 2) return 1;
    const int port = count > 2 ? std::atoi(arguments[2]) : 7380;
    const int seconds = count > 3 ? std::atoi(arguments[3]) : 600;
    CDemoHost host(arguments[1]);
    CDemoAlarms alarms(host);
    if (count > 4) host.alarms = &alarms;
    host.Start(port);
    std::printf("http://127.0.0.1:%i\n", host.http.GetPort());
    std::fflush(stdout);
    for (int tick = 1; tick <= seconds * 2; ++tick) {
        platform::SleepMs(500);
        host.status.Update(500);
        if (tick % 2 == 0) host.status.Update(1000);
        if (tick % 10 == 0) host.status.Update(5000);
        host.config->FlushConfig(false);
    }
    return host.isServing ? 0 : 2;
}
