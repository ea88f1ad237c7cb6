#include "snmp/agent/MibwrightMain.h"

#include <algorithm>
#include <limits>
#include <utility>

#include "nfcommonlib/system/settings/ProfileFile.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "platform/files/File.h"

namespace snmp {
namespace {

constexpr char kName[] = "Mibwright";
constexpr char kVersion[] = "3.20.29";
constexpr int kFirstItemsLogged = 100;
constexpr int kLastItemsLogged = 10;
constexpr int64_t kTimeTickUs = 10000;

// Managers ask for a scalar as "name.0"; the items' names have no such ending.
bool HasInstanceZero(const Oid& name) {
    return name.size() > 2 && name.back() == 0;
}

}  // namespace

void CMibwrightMain::Init(const std::string& libraryPath, int enginePort) {
    const std::string base = StripExtension(libraryPath);
    GeneratorSettings settings{.port = enginePort};
    settings.itemFile = ReadProfileString(base + ".ini", kName, "xml_file", base + ".xml");
    settings.host = ReadProfileString(base + ".ini", kName, "host_ip", settings.host);

    CTcpConsoleSettings consoleSettings{.name = kName, .basePort = kAgentConsolePort};
    console_.Start(consoleSettings);
    console_.Printf("Mibwright DLL %s\n", kVersion);
    console_.Printf("Using XML file: %s\n", settings.itemFile.c_str());
    if (!platform::FileExists(settings.itemFile)) {
        console_.Printf("\n *** ERROR -- FILE NOT FOUND ***\n\n");
        console_.Printf("Mibwright will not be usable in this state.\n\n");
    }
    console_.Printf("Using Host IP: %s, port %i\n", settings.host.c_str(), settings.port);

    generator_.Setup(settings);
    startUs_ = platform::MonotonicUs();
    LogItems();
}

void CMibwrightMain::LogItems() {
    const auto& items = generator_.GetItemList().GetItems();
    const int count = static_cast<int>(items.size());
    console_.Printf("\n%i items\n", count);
    for (int i = 0; i < count; ++i) {
        if (i < kFirstItemsLogged || i >= count - kLastItemsLogged) {
            console_.Printf("Item %i (%s): %s\n", i, FormatOid(items[i]->ownOid).c_str(), items[i]->humanPath.c_str());
        } else if (i == kFirstItemsLogged) {
            console_.Printf("...snip...\n");
        }
    }
}

void CMibwrightMain::Close() {
    generator_.Stop();
    console_.Close();
}

QueryResult CMibwrightMain::Query(PduType type, std::span<Binding> bindings) {
    const CGrabSimpleMutex guard(&generator_.GetValueLock(), "Query");
    QueryResult result;
    int index = 0;
    for (Binding& binding : bindings) {
        ++index;
        const ErrorStatus status = Answer(type, binding);
        if (status != ErrorStatus::NoError && result.errorIndex == 0) result = {status, index};
    }
    return result;
}

ErrorStatus CMibwrightMain::Answer(PduType type, Binding& binding) {
    if (type == PduType::Get) return Get(binding);
    if (type == PduType::GetNext) return GetNext(binding);
    if (type == PduType::Set && generator_.GetItemList().FindByOid(binding.name)) return ErrorStatus::ReadOnly;
    return ErrorStatus::NoSuchName;
}

ErrorStatus CMibwrightMain::Get(Binding& binding) {
    const CMibwright_ItemList& items = generator_.GetItemList();
    const CMibwright_Item* item = items.FindByOid(binding.name);
    if (!item && HasInstanceZero(binding.name)) {
        console_.Printf("removed extra zero\n");
        item = items.FindByOid(Oid(binding.name.begin(), binding.name.end() - 1));
    }
    if (!item) {
        console_.Printf(" - not found\n");
        return ErrorStatus::NoSuchName;
    }
    const std::string valueText = item->isText ? item->text : std::to_string(item->integer);
    console_.Printf(" - found %s - IsValid=%i Value=%s\n", item->humanPath.c_str(), item->IsAnswerable() ? 1 : 0,
                    valueText.c_str());
    if (!item->IsAnswerable()) return ErrorStatus::ResourceUnavailable;
    binding.value = item->GetValue();
    return ErrorStatus::NoError;
}

ErrorStatus CMibwrightMain::GetNext(Binding& binding) {
    // The search keeps the zero. The successor is the same with it, and an item whose own OID ends in 0 does not follow
    // itself.
    if (HasInstanceZero(binding.name)) console_.Printf("getnext: removed extra zero\n");
    const CMibwright_Item* const item = generator_.GetItemList().FindNext(binding.name);
    if (!item) return ErrorStatus::NoSuchName;
    binding = {item->fullOid, item->GetValue()};
    return ErrorStatus::NoError;
}

void CMibwrightMain::OnTrap(const CMibwright_Item_Trap& trap) {
    const CGrabSimpleMutex guard(&trapLock_, "OnTrap");
    console_.Printf("Trap - %s %i\n", trap.deviceTitle.c_str(), trap.value);
    if (traps_.size() == kMaxQueuedTraps) traps_.pop_front();
    traps_.push_back({&trap, trap.item->GetValue()});
    trapEvent_.Set();
}

std::optional<TrapMessage> CMibwrightMain::NextTrap() {
    const CGrabSimpleMutex guard(&trapLock_, "NextTrap");
    if (traps_.empty()) return std::nullopt;
    auto [trap, value] = std::move(traps_.front());
    traps_.pop_front();

    console_.Printf("TRAP on OID %s%s/%i %s\n", trap->enterprise.empty() ? "" : ".",
                    FormatOid(trap->enterprise).c_str(), trap->specificId, trap->deviceTitle.c_str());
    const int64_t ticks = (platform::MonotonicUs() - startUs_) / kTimeTickUs;
    TrapMessage message{
        .enterprise = trap->enterprise,
        .specificTrap = trap->specificId,
        .timeStamp = static_cast<uint32_t>(std::min<int64_t>(ticks, std::numeric_limits<uint32_t>::max()))};
    if (!trap->item->IsHidden()) message.bindings.push_back({trap->item->fullOid, std::move(value)});
    return message;
}

void CMibwrightMain::OnItemNotFound(const std::string& humanPath) {
    console_.Printf("ITEM NOT FOUND IN XML: %s\n", humanPath.c_str());
}

void CMibwrightMain::OnUpdateRecord(const UpdateRecord& record) {
    if (record.isText) {
        console_.Printf("Update - HumanPath=%s String=%s\n", record.humanPath.c_str(), record.text.c_str());
    } else {
        console_.Printf("Update - HumanPath=%s Value=%i\n", record.humanPath.c_str(), record.integer);
    }
}

}  // namespace snmp
