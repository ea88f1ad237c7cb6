#include "glimmerout/CrystalFontz.h"

#include <utility>

#include "nfcommonlib/text/StringHelpers.h"
#include "platform/threads/Clock.h"

namespace glimmerout {
namespace {

namespace LcdKey = serialcommdev::LcdKey;

constexpr uint32_t kIdleMs = 30;     // between two looks at a picture that stands still
constexpr uint32_t kLevelsMs = 100;  // between two looks at the levels, each of which reads files
constexpr uint8_t kFirmwareText = 0, kSerialNumberText = 1;
constexpr size_t kFirmwareBytes = 16, kSerialNumberBytes = 17;

CCrystalFontzCommand MakePing() {
    return {kPing, {0xF0, 0x0D, 0x1D, 0xEA}};
}

}  // namespace

CCrystalFontz::CCrystalFontz(Setup setup)
    : setup_(std::move(setup)),
      link_({.portName = setup_.portName,
             .answerLimitMs = setup_.answerLimitMs,
             .isStopping = [this] { return !thread_.IsRunning(); },
             .onPacket = [this](const Packet& packet) { OnPacket(packet); }}) {
    thread_.SetAffinityMask(setup_.affinityMask);
    thread_.Start();
}

void CCrystalFontz::ThreadProc(CSimpleThread& thread) {
    key_.SetRootKey(platform::RegistryRoot::LocalMachine);
    key_.SetVolatile(true);
    (void)key_.OpenKey(nullptr, LcdKey::kPath);  // without it the default levels hold
    // The silence between two tries also lets a module give up a packet that was cut.
    do {
        sent_ = {};
        if (link_.Open() && Greet()) Serve();
    } while (thread.WaitForStop(setup_.reopenMs));
    LeaveDark();
    // A connection to a screen that has just gone can only be closed by the thread that has used it.
    setup_.capture = nullptr;
}

bool CCrystalFontz::Greet() {
    return link_.Send(MakePing()) && link_.Send({kClearScreen}) && link_.Send(MakeGraphicsSetup()) &&
           link_.Send({kGetText, {kFirmwareText}}) && link_.Send({kGetText, {kSerialNumberText}}) &&
           link_.Send(MakeGraphicsSetup());
}

// Until a command fails. Levels go out before each band of the picture, so that a lamp never waits for a whole one.
void CCrystalFontz::Serve() {
    platform::TickMs pingTick = platform::TickCount(), levelsTick = pingTick - kLevelsMs;
    do {
        if (platform::TickCount() - levelsTick >= kLevelsMs) {
            ReadLevels();
            levelsTick = platform::TickCount();
        }
        if (!link_.IsOpen() || !SendLevels()) return;
        if (platform::TickCount() - pingTick > setup_.pingMs) {
            if (!link_.Send(MakePing())) return;
            pingTick = platform::TickCount();
            sent_.picture.ForgetSomeRows();
        }
    } while (thread_.WaitForStop(SendPictureChange() ? 1 : kIdleMs));
}

void CCrystalFontz::ReadLevels() {
    const auto read = [this](const std::string& name, uint8_t& level) {
        level = static_cast<uint8_t>(key_.ReadDword(name, level));
    };
    read(LcdKey::kBacklight, backlight_);
    read(LcdKey::kKeypad, keypad_);
    read(LcdKey::kContrast, contrast_);
    for (int led = 0; led < LcdKey::kLedChannels; ++led) read(LcdKey::LedName(led), leds_[led]);
}

bool CCrystalFontz::SendLevels() {
    const auto update = [this](auto& sent, const auto& level, const CCrystalFontzCommand& command) {
        return std::exchange(sent, level) == level || link_.Send(command);
    };
    if (!update(sent_.contrast, contrast_, {kSetContrast, {contrast_}}) ||
        !update(sent_.lights, std::array{backlight_, keypad_}, MakeLights(backlight_, keypad_))) {
        return false;
    }
    for (int led = 0; led < LcdKey::kLedChannels; ++led) {
        if (!update(sent_.leds[led], leds_[led], MakeLed(led, leds_[led]))) return false;
    }
    return true;
}

// A band that is not confirmed is not repeated as it was; its rows go out again with what they show by then.
bool CCrystalFontz::SendPictureChange() {
    const std::optional<Bytes> picture = backlight_ == 0 ? Bytes(kLcdWidth * kLcdHeight) : setup_.capture();
    const auto band = picture ? sent_.picture.FindChange(*picture) : std::nullopt;
    if (!band) return false;
    CCrystalFontzCommand command = MakeBand(*picture, band->firstRow, band->rowCount);
    command.retry = false;
    sent_.picture.Forget(*band);
    if (link_.Send(command)) sent_.picture.Take(*picture, *band);
    return true;
}

void CCrystalFontz::LeaveDark() {
    link_.Write({kClearScreen});
    link_.Write(MakeLights(0, 0));
    for (int led = 0; led < LcdKey::kLedChannels; ++led) {
        if (sent_.leds[led] != 0) link_.Write(MakeLed(led, 0));
    }
    link_.Close();
}

void CCrystalFontz::OnPacket(const Packet& packet) {
    if (packet.type != (kGetText | kAnswerBits)) return;
    const std::string text = CutAtChar(std::string(packet.payload.begin(), packet.payload.end()), '\0');
    if (packet.payload.size() == kFirmwareBytes) key_.WriteString(LcdKey::kFirmware, text);
    if (packet.payload.size() == kSerialNumberBytes) key_.WriteString(LcdKey::kSerialNumber, text);
}

}  // namespace glimmerout
