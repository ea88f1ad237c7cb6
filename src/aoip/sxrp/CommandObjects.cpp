#include "aoip/sxrp/CommandObjects.h"

#include "aoip/channels/base/SxChBase.h"
#include "aoip/sxrp/StreamCommands.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace aoip {

template <class Object, class Pointers, class... Arguments>
Object* CCommandObjects::Add(Pointers& list, Arguments&&... arguments) {
    auto object = std::make_unique<Object>(client_, static_cast<int>(list.size()) + 1, arguments...);
    Object* const added = object.get();
    list.push_back(added);
    all.push_back(std::move(object));
    return added;
}

CCommandObjects::CCommandObjects(SxRPClient& client, CSxRP_callback& engine, CSxGPIO* gpio) : client_(client) {
    auto network = std::make_unique<CSxRP_CmdIP>(client);
    ip = network.get();
    all.push_back(std::move(network));
    for (int i = 0; gpio && i < gpio->EngineToNetworkPorts(); ++i) Add<CSxRP_CmdGPIO>(gpis, *gpio, false);
    for (int i = 0; gpio && i < gpio->NetworkToEnginePorts(); ++i) Add<CSxRP_CmdGPIO>(gpos, *gpio, true);
    for (const int kind : {kStreamStandard, kStreamSurround, kStreamMpx, kStreamMpxPlus}) {
        for (const bool isInput : {false, true}) {
            const int count = client.query.GetInt(isInput ? SxQuery::DestinationCount : SxQuery::SourceCount);
            for (int i = 0; i < count; ++i) {
                CSxChBase* const channel = engine.GetChannel(isInput, i);
                if (channel && channel->GetStreamKind() == kind) AddChannel(*channel, isInput);
            }
        }
    }
}

// A source is what goes into the network, so its port is an input there.
void CCommandObjects::AddChannel(CSxChBase& channel, bool isInput) {
    if (isInput) {
        Add<CSxRP_CmdDST>(destinations, channel);
        Add<CSxRP_CmdSTATDST>(destinationStatistics, channel);
    } else {
        Add<CSxRP_CmdSRC>(sources, channel);
        Add<CSxRP_CmdSTATSRC>(sourceStatistics, channel);
    }
    if (channel.GetChannelCount() == 2) AddLevels(isInput ? outputPorts : inputPorts, channel);
    AddLevels(isInput ? destinationLevels : sourceLevels, channel);
}

void CCommandObjects::AddLevels(Levels& levels, CSxChBase& channel) {
    meters.push_back(Add<CSxRP_CmdMTR>(levels.meters, channel, levels.family));
    Add<CSxRP_CmdLVL>(levels.alarms, channel, levels.family);
}

const CCommandObjects::Levels* CCommandObjects::FindLevels(std::string_view family) const {
    for (const Levels* const levels : {&inputPorts, &outputPorts, &sourceLevels, &destinationLevels}) {
        if (EqualNoCase(family, levels->family.word)) return levels;
    }
    return nullptr;
}

}  // namespace aoip
