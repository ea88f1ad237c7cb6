#include "nfaudioout/monitor/VoDivAudioDeviceList.h"

#include <algorithm>

#include "nfcommonlib/text/StringHelpers.h"

void CVoDivAudioDeviceList::SelectByName(const std::string& name) {
    const auto found = std::ranges::find_if(entries, [&](const auto& entry) { return EqualNoCase(entry.name, name); });
    selected = found == entries.end() ? -1 : static_cast<int>(found - entries.begin());
}

const CVoDivAudioDevice* CVoDivAudioDeviceList::GetSelected() const {
    return selected >= 0 && selected < std::ssize(entries) ? &entries[selected] : nullptr;
}
