#pragma once

#include "aoip/daemons/DaemonParts.h"
#include "aoip/messages/ProtocolText.h"

namespace aoip {

inline constexpr size_t kPortPins = 5;
inline constexpr uint32_t kGpioGroup = 0xEFC0FF04;
inline constexpr uint16_t kGpioSendPort = 2055, kGpioReceivePort = 2060;

// What a GPO port follows: "21" or "1:5" is a channel of the multicast group, "10.1.2.3:9300/4" a GPI port of a device.
struct GpioSource {
    enum Kind { kNone, kDevice, kChannel };
    static GpioSource Parse(std::string address, const std::string& pinCodes);
    bool operator==(const GpioSource&) const = default;

    Kind kind = kNone;
    uint32_t channel = 0;
    Endpoint device;
    int devicePort = 1;                   // from 1
    std::string pinCodes = "87654DCBA9";  // on the channel, in hexadecimal: of the GPO port's pins, then the GPI port's
};

// The GPIO router without its sockets: drives each GPO port of our server from its source, and publishes the GPI port
// of the same number on the source's channel.
class CGpioPorts {
public:
    struct Outlets {
        std::function<void(const std::string& line)> toServer;
        SendMessage toGroup;
        std::function<void(const GpioSource& before, const GpioSource& now)> onNewSource;
        std::function<bool()> maySenderDrive = [] { return true; };  // asked only for a pin that a port follows
    };

    CGpioPorts(CDaemonConsole& console, bool debug, Outlets outlets)
        : console_(console), debug_(debug), outlets_(std::move(outlets)) {}

    void OnServerConnected();
    void OnServerLine(std::string_view line);
    void OnDeviceLine(Endpoint device, std::string_view line);
    void OnGroupMessage(const CTaggedMessage& message);

    std::vector<int> ListFollowedPorts(Endpoint device) const;  // its GPI ports

private:
    static constexpr const char* kAllOpen = "HHHHH";
    struct Port {
        int number = 0;
        GpioSource source;
        std::string gpoState = kAllOpen, gpiState = kAllOpen;  // as the server told last
        bool hasSource = false;                                // our server has named it, be it none
    };

    void CreatePorts(int count);
    Port* FindPort(int number);
    void Configure(Port& port, const GpioSource& source);
    void Publish(const Port& port);
    void Drive(const Port& port, size_t pin, Tag tag, uint8_t value);

    CDaemonConsole& console_;
    const bool debug_;
    const Outlets outlets_;
    std::vector<Port> ports_;
};

}  // namespace aoip
