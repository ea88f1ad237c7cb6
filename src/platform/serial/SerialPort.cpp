#include "platform/serial/SerialPort.h"

// The kernel's own terminal settings take any baud rate; <termios.h> cannot be included beside them.
#include <algorithm>
#include <array>
#include <cerrno>
#include <charconv>
#include <initializer_list>

#include <asm/termbits.h>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/ioctl.h>
#include <unistd.h>

#include "platform/system/Registry.h"
#include "platform/threads/Clock.h"

namespace platform {
namespace {

constexpr uint32_t kLastBytesMs = 1000;
constexpr uint32_t kDrainStepMs = 2;

RegistryKey PortTable() {
    return {RegistryRoot::LocalMachine, "SOFTWARE\\ZiVudidu\\SerialPorts"};
}

char Upper(char c) {
    return c >= 'a' && c <= 'z' ? static_cast<char>(c - ('a' - 'A')) : c;
}

template <class Number>
bool ParseWhole(std::string_view text, Number& number) {
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    return error == std::errc() && end == text.data() + text.size();
}

// 0 for a name that is not "COMn".
int PortNumber(std::string name) {
    std::ranges::transform(name, name.begin(), Upper);
    int number = 0;
    return name.starts_with("COM") && ParseWhole(std::string_view(name).substr(3), number) ? number : 0;
}

std::string_view TakeField(std::string_view& text) {
    const std::string_view field = text.substr(0, text.find(','));
    text.remove_prefix(std::min(text.size(), field.size() + 1));
    return field;
}

std::optional<tcflag_t> FrameFlags(const SerialMode& mode) {
    if (mode.baud == 0 || mode.dataBits < 5 || mode.dataBits > 8 || mode.stopBits < 1 || mode.stopBits > 2) return {};
    constexpr std::array<tcflag_t, 4> kSizes{CS5, CS6, CS7, CS8};
    const tcflag_t flags = kSizes[mode.dataBits - 5] | (mode.stopBits == 2 ? CSTOPB : 0);
    switch (Upper(mode.parity)) {
        case 'N':
            return flags;
        case 'E':
            return flags | PARENB;
        case 'O':
            return flags | PARENB | PARODD;
        case 'M':
            return flags | PARENB | PARODD | CMSPAR;
        case 'S':
            return flags | PARENB | CMSPAR;
        default:
            return {};
    }
}

// Counts down in real time, also while a test holds the ticks.
class CTimeLimit {
public:
    explicit CTimeLimit(int64_t ms) : endUs_(MonotonicUs() + ms * 1000) {}
    uint32_t LeftMs() const {
        return static_cast<uint32_t>(std::clamp<int64_t>((endUs_ - MonotonicUs() + 999) / 1000, 0, kForever - 1));
    }

private:
    const int64_t endUs_;
};

// False after the time and when `stop` comes first.
bool WaitFor(CEvent& ready, const CTimeLimit& limit, CEvent* stop) {
    const uint32_t leftMs = limit.LeftMs();
    if (leftMs == 0) return false;
    return stop ? WaitAny(std::array{stop, &ready}, leftMs) == 1 : ready.Wait(leftMs);
}

bool MustTryAgain() {
    return errno == EAGAIN || errno == EINTR;
}

}  // namespace

std::string FindSerialDevice(std::string_view name) {
    if (name.starts_with('/')) return std::string(name);
    const auto value = ReadRegistryValue(PortTable(), name);
    const auto* device = value ? std::get_if<std::string>(&*value) : nullptr;
    return device ? *device : std::string();
}

std::vector<int> ListSerialPorts() {
    std::vector<int> numbers;
    for (const std::string& name : ListRegistryValues(PortTable())) {
        const int number = PortNumber(name);
        if (number > 0 && access(FindSerialDevice(name).c_str(), F_OK) == 0) numbers.push_back(number);
    }
    std::ranges::sort(numbers);
    return numbers;
}

bool SetSerialDevice(std::string_view name, const std::string& device) {
    return CreateRegistryKey(PortTable(), false) && WriteRegistryValue(PortTable(), name, device);
}

std::optional<SerialMode> ParseSerialMode(std::string_view text) {
    SerialMode mode;
    if (!ParseWhole(TakeField(text), mode.baud)) return {};
    if (const auto parity = TakeField(text); !parity.empty()) mode.parity = Upper(parity[0]);
    for (int* bits : {&mode.dataBits, &mode.stopBits}) {
        if (const auto field = TakeField(text); !field.empty() && !ParseWhole(field, *bits)) return {};
    }
    if (!FrameFlags(mode)) return {};
    return mode;
}

SerialOpenResult CSerialPort::Open(std::string_view name, const SerialMode& mode) {
    Close();
    const std::string device = FindSerialDevice(name);
    const int fd = open(device.c_str(), O_RDWR | O_NOCTTY | O_NONBLOCK | O_CLOEXEC);
    if (fd < 0) return errno == ENOENT ? SerialOpenResult::NoSuchPort : SerialOpenResult::Unavailable;
    // The exclusive mode does not hold against root; the lock does, among programs that ask for it.
    if (!isatty(fd) || flock(fd, LOCK_EX | LOCK_NB) != 0 || ioctl(fd, TIOCEXCL) != 0) {
        close(fd);
        return SerialOpenResult::Unavailable;
    }
    fd_ = fd;
    readable_.AttachDescriptor(fd_, kReadable);
    writable_.AttachDescriptor(fd_, kWritable);
    DiscardOutput();
    if (!SetMode(mode)) {
        Close();
        return SerialOpenResult::ModeRefused;
    }
    const int lines = TIOCM_DTR | TIOCM_RTS;
    ioctl(fd_, TIOCMBIS, &lines);  // not every port has them
    SetBreak(false);
    DiscardInput();
    return SerialOpenResult::Opened;
}

void CSerialPort::Close() {
    if (!IsOpen()) return;
    // With bytes unsent, closing would block for up to half a minute.
    for (const CTimeLimit limit(kLastBytesMs); UnsentBytes() > 0 && limit.LeftMs() > 0;) SleepMs(kDrainStepMs);
    if (UnsentBytes() > 0) DiscardOutput();
    readable_.DetachDescriptor(fd_);
    writable_.DetachDescriptor(fd_);
    ioctl(fd_, TIOCNXCL);
    close(fd_);
    fd_ = -1;
}

bool CSerialPort::SetMode(const SerialMode& mode) {
    const auto frame = FrameFlags(mode);
    termios2 settings{};
    if (!frame || !Drain(kLastBytesMs) || ioctl(fd_, TCGETS2, &settings) != 0) return false;
    settings.c_iflag = IGNBRK;
    settings.c_oflag = settings.c_lflag = 0;
    settings.c_cflag = *frame | BOTHER | CREAD | CLOCAL | HUPCL;
    settings.c_ispeed = settings.c_ospeed = mode.baud;
    settings.c_cc[VMIN] = 1;  // so that reading 0 bytes means that the port is gone
    settings.c_cc[VTIME] = 0;
    if (ioctl(fd_, TCSETSW2, &settings) != 0) return false;
    mode_ = mode;
    return true;
}

std::optional<size_t> CSerialPort::Read(std::span<uint8_t> bytes, uint32_t timeoutMs, CEvent* stop) {
    if (bytes.empty()) return 0;
    const CTimeLimit limit(timeoutMs);
    do {
        const ssize_t count = read(fd_, bytes.data(), bytes.size());
        if (count > 0) return static_cast<size_t>(count);
        if (count == 0 || !MustTryAgain()) return {};
    } while (WaitFor(readable_, limit, stop));
    return 0;
}

bool CSerialPort::Write(std::span<const uint8_t> bytes, uint32_t graceMs, CEvent* stop) {
    const CTimeLimit limit(int64_t{graceMs} + LineTimeMs(UnsentBytes() + bytes.size()));
    while (!bytes.empty()) {
        const ssize_t count = write(fd_, bytes.data(), bytes.size());
        if (count > 0) {
            bytes = bytes.subspan(static_cast<size_t>(count));
        } else if ((count < 0 && !MustTryAgain()) || !WaitFor(writable_, limit, stop)) {
            return false;
        }
    }
    return true;
}

bool CSerialPort::Write(std::string_view text, uint32_t graceMs, CEvent* stop) {
    return Write({reinterpret_cast<const uint8_t*>(text.data()), text.size()}, graceMs, stop);
}

bool CSerialPort::Drain(uint32_t graceMs, CEvent* stop) {
    const CTimeLimit limit(int64_t{graceMs} + LineTimeMs(UnsentBytes()));
    while (const size_t unsent = UnsentBytes()) {
        const uint32_t waitMs = std::min(limit.LeftMs(), std::max(kDrainStepMs, LineTimeMs(unsent) / 2));
        if (waitMs == 0 || (stop && stop->Wait(waitMs))) return false;
        if (!stop) SleepMs(waitMs);
    }
    return IsOpen();
}

void CSerialPort::DiscardInput() {
    ioctl(fd_, TCFLSH, TCIFLUSH);
}
void CSerialPort::DiscardOutput() {
    ioctl(fd_, TCFLSH, TCOFLUSH);
}
void CSerialPort::SetBreak(bool held) {
    ioctl(fd_, held ? TIOCSBRK : TIOCCBRK);
}

uint32_t CSerialPort::LineTimeMs(size_t byteCount) const {
    const int bitsPerByte = 1 + mode_.dataBits + (Upper(mode_.parity) != 'N') + mode_.stopBits;
    return static_cast<uint32_t>(byteCount * bitsPerByte * 1000 / mode_.baud);
}

size_t CSerialPort::UnsentBytes() const {
    int count = 0;
    return ioctl(fd_, TIOCOUTQ, &count) == 0 ? static_cast<size_t>(count) : 0;
}

}  // namespace platform
