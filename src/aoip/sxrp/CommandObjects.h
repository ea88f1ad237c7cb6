#pragma once

#include <memory>

#include "aoip/sxrp/LevelCommands.h"
#include "aoip/sxrp/SxRP_CmdGPIO.h"
#include "aoip/sxrp/SxRP_CmdIP.h"

namespace aoip {

// All command objects of a session. An object's number is its place in its list; channels are numbered by their stream
// kind first, so the stereo ones always come first.
class CCommandObjects {
public:
    using List = std::vector<CSxRP_CmdBase*>;
    struct Levels {
        LevelFamily family;
        List meters, alarms;
    };

    CCommandObjects(SxRPClient& client, CSxRP_callback& engine, CSxGPIO* gpio);

    const Levels* FindLevels(std::string_view family) const;

    std::vector<std::unique_ptr<CSxRP_CmdBase>> all;  // as created
    CSxRP_CmdIP* ip = nullptr;
    std::vector<CSxRP_CmdGPIO*> gpis, gpos;
    List sources, destinations, sourceStatistics, destinationStatistics;
    Levels inputPorts{{"ICH", true}}, outputPorts{{"OCH", true}};
    Levels sourceLevels{{"SRC", false}}, destinationLevels{{"DST", false}};
    std::vector<CSxRP_CmdMTR*> meters;

private:
    template <class Object, class Pointers, class... Arguments>
    Object* Add(Pointers& list, Arguments&&... arguments);
    void AddChannel(CSxChBase& channel, bool isInput);
    void AddLevels(Levels& levels, CSxChBase& channel);

    SxRPClient& client_;
};

}  // namespace aoip
