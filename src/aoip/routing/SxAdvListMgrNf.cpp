#include "aoip/routing/SxAdvListMgrNf.h"

#include <utility>

#include "aoip/wire/StreamKinds.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace aoip {

namespace {

constexpr StreamKind kListOrder[] = {kStreamSurround, kStreamStandard, kStreamMpx};

// A source without a name goes by its terminal's.
CNfSxSrcItem MakeItem(const SxAdvertisedSource& source) {
    CNfSxSrcItem item;
    item.channel = source.id;
    item.name = source.text.substr(source.text.find('\t') + 1);
    if (item.name.ends_with("@" + source.terminalName)) {
        item.name.resize(item.name.size() - 1 - source.terminalName.size());
        item.device = TrimmedCopy(source.terminalName);
    }
    TrimSpaces(item.name);
    return item;
}

}  // namespace

void CSxAdvListMgrNf::Init(const Lists& lists) {
    constexpr int kPeriodMs = 1000;
    lists_ = lists;
    stabilizer_.Init(kPeriodMs, *this);
}

void CSxAdvListMgrNf::OnSourcesChanged(const std::vector<SxAdvertisedSource>& sources) {
    std::vector<CNfSxSrcItem> batches[CNfSxSrcList::kMaxNumber];
    for (const SxAdvertisedSource& source : sources) {
        if (source.id != 0) batches[StreamKindOfGroup(source.id)].push_back(MakeItem(source));
    }
    for (const StreamKind kind : kListOrder) {
        if (lists_[kind]) lists_[kind]->Update(std::move(batches[kind]));
    }
}

void CSxAdvListMgrNf::OnSourcesDeleted(const std::vector<uint32_t>& ids) {
    std::vector<uint32_t> batches[CNfSxSrcList::kMaxNumber];
    for (const uint32_t id : ids) batches[StreamKindOfGroup(id)].push_back(id);
    for (const StreamKind kind : kListOrder) {
        if (lists_[kind]) lists_[kind]->Remove(std::move(batches[kind]));
    }
}

}  // namespace aoip
