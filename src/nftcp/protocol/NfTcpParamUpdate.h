#pragma once

#include <cstdint>
#include <optional>
#include <set>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "nfcommonlib/net/packages/PackageReader.h"
#include "nfcommonlib/threads/SimpleMutex.h"

class CNfObjectMgr;
class CNfParameter;
class CNfParameterCallback;

// One change on its way to the other end. What changed is read when it is sent.
struct CNfTcpChange {
    CNfParameter* parameter = nullptr;
    int kind = 0;                     // NfKind
    std::optional<std::string> text;  // of a command
};

// How both ends keep their trees in step: the changes that wait for the peer, and the packages that carry them.
class CNfTcpParamUpdate {
public:
    // Any thread. At most one change of a kind waits for each parameter, so a slider that is dragged costs one package
    // for each batch. Commands all wait, up to a limit that no operator reaches.
    void QueueChange(CNfParameter* parameter, int kind, const char* text = nullptr);
    std::vector<CNfTcpChange> TakeAll();  // in the order of their first arrival

    // Changes of a link are sent as those of its master.
    static bool TravelsByItself(const CNfParameter& parameter);

    // With the values that this access level may see; none for a kind that does not travel.
    static std::optional<SimpleComm::CPackage> BuildPackage(const CNfTcpChange& change, int level);
    // Packages about a parameter begin with its index. Null when the tree has no such one.
    static CNfParameter* ReadParameter(SimpleComm::CPackageReader& reader, const CNfObjectMgr& tree);
    // False when the body of a value package holds a new text that the parameter's own rule refuses, or a number that
    // its list lacks.
    static bool HasValidValues(const CNfParameter& parameter, std::span<const uint8_t> body);
    // Whether the body of a value package comes from a preset that the client has applied itself, not from an operator.
    static bool IsOfPreset(std::span<const uint8_t> body);
    // Whether the body of a value package holds another value than the parameter has.
    static bool IsNew(const CNfParameter& parameter, std::span<const uint8_t> body);
    // Whether this access level may choose the texts in the body of a value or command package.
    static bool MayChoose(const CNfParameter& parameter, std::span<const uint8_t> body, int level);
    // The body is what follows the parameter's index. False when it cannot be read.
    [[nodiscard]] static bool ApplyPackage(int type, CNfParameter& parameter, std::span<const uint8_t> body,
                                           CNfParameterCallback* sender);

private:
    CSimpleCritSec lock_{"CNfTcpParamUpdate::mutexUpdateList"};
    std::vector<CNfTcpChange> changes_;
    std::set<std::pair<CNfParameter*, int>> waiting_;
    size_t commandBytes_ = 0;
};
