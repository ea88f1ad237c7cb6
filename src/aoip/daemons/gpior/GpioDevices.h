#pragma once

#include <list>

#include "aoip/daemons/gpior/GpioPorts.h"
#include "aoip/messages/TextLink.h"

namespace aoip {

inline constexpr size_t kLongestGpioLine = 2000;

// The connections to the devices whose GPI ports we follow, one for each device.
class CGpioDevices {
public:
    CGpioDevices(CGpioPorts& ports, CDaemonConsole& console, platform::CEvent& wake)
        : ports_(ports), console_(console), wake_(wake) {}

    void OnNewSource(const GpioSource& before, const GpioSource& now);
    void Run();

private:
    struct Device {
        Device(Endpoint where, platform::CEvent& wake) : address(where), link(wake) {}
        const Endpoint address;
        CTextLink link;
        CLineBuffer lines{"\r\n", kLongestGpioLine};
    };

    void Connect(Device& device);
    void Serve(Device& device);
    void Report(const Device& device, const std::string& what);

    CGpioPorts& ports_;
    CDaemonConsole& console_;
    platform::CEvent& wake_;
    std::list<Device> devices_;
    CSpacing retries_{27000};
};

}  // namespace aoip
