#include "serialcommdev/blocks/CardRows.h"

#include "nfcommonlib/text/StringHelpers.h"

namespace serialcommdev {

Choices ListPorts() {
    constexpr int kLastPort = 16;
    Choices ports;
    for (int n = 1; n <= kLastPort; ++n) ports.emplace_back(MakeTitle(FormatString("COM%i", n).c_str()), n);
    return ports;
}

std::string PairName(int pair, const char* between) {
    return FormatString("%i%s%i", 2 * pair + 1, between, 2 * pair + 2);
}

void DeclareList(CNfTableDeclarer declarer, NfRow row, const Choices& choices, int i) {
    row.control = nfmultistring;
    row.min = row.max = choices.front().Value1;  // the choices widen it
    declarer
        .BeforeAdd([&](CNfParameter& parameter, const NfRow&, int) {
            for (const CNfParameterMultistringItem& choice : choices) parameter.AddMultistringItem(choice);
        })
        .DeclareItem({&row, 1}, i);
}

}  // namespace serialcommdev
