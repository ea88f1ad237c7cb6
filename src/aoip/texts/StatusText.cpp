#include "aoip/texts/StatusText.h"

#include <algorithm>

namespace aoip {

CStringAbbr AddressTitle(Endpoint endpoint, int kind) {
    const std::string text = FormatSxStreamAddress(endpoint, kind);
    if (text.find('.') != std::string::npos) return Variants({"%s"}, text.c_str());
    return Variants({"Channel %s", "Ch %s"}, text.c_str());
}

StatusText NoInterfaceText(bool namesSonaplex) {
    return {namesSonaplex ? Variants({"No Sonaplex IP Address", "No Sonaplex IP", "No SX IP"})
                          : Variants({"No AES67 IP Address", "No AES67 IP"}),
            colour::kFault};
}

CStringAbbr DisabledWords() {
    return Variants({"Disabled", "Off"});
}

CStringAbbr BufferWarningWords() {
    return Variants({"Buffer Warning", "Buf Warning", "Buf Warn", "Buf"});
}

StatusText OverrunLine(const SxBufferStatus& buffer, bool withMargins, bool isSender) {
    const auto variants = [&buffer](std::initializer_list<const char*> formats) {
        return Variants(formats, buffer.overruns, buffer.underruns, buffer.marginIn, buffer.marginOut);
    };
    const uint32_t shade = colour::FaultIf(buffer.hasProblem);
    if (!withMargins)
        return {variants({"Overruns: %i, Underruns: %i", "Overruns: %i\nUnderruns: %i", "O/r: %i, U/r: %i"}), shade};

    CStringAbbr text = variants(
        {"Overruns: %i, Underruns: %i, Margin In: %i, Out: %i", "Overruns: %i, Underruns: %i\nMargin In: %i, Out: %i"});
    if (isSender) {
        text += variants(
            {"Overruns: %i, Underruns: %i, Mgn In: %i, Out: %i", "Over: %i, Underruns: %i, Mgn In: %i, Out: %i"});
    }
    text += variants({"Over: %i, Under: %i, Mgn In: %i, Out: %i", "Over: %i, Under: %i\nMgn In: %i, Out: %i",
                      "O/r: %i, U/r: %i, Mgn In: %i, Out: %i", "O/r: %i, U/r: %i\nMgn %i, %i",
                      "O/r: %i, U/r: %i, Mgn %i, %i", "O:%i U:%i\nM %i, %i", "O: %i, U: %i, M %i, %i",
                      "O:%i, U:%i, M %i,%i", "O:%i U:%i M %i,%i", "O%i U%i M%i,%i"});
    text.sprintf_add("O%i U%i M%i", buffer.overruns, buffer.underruns, std::min(buffer.marginIn, buffer.marginOut));
    return {text, shade};
}

StatusText MarginLine(const SxBufferStatus& buffer) {
    return {Variants({"Margin In: %i, Out: %i", "Margin In: %i\nOut: %i", "Mgn In: %i, Out: %i", "Mgn In: %i\nOut: %i",
                      "Mgn I: %i, O: %i", "Mgn I: %i O: %i", "Mgn %i, %i"},
                     buffer.marginIn, buffer.marginOut),
            colour::FaultIf(buffer.hasProblem)};
}

}  // namespace aoip
