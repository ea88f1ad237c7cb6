#include "nfprocbase/audio/device/NfPbAudioASIOList.h"

#include <algorithm>

#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/NeverDestroyed.h"
#include "nfcommonlib/threads/ThreadPriority.h"
#include "nfprocbase/audio/device/NfPbAudioASIO.h"

CNfPbAudioASIO_List& CNfPbAudioASIO_List::Get() {
    static CNeverDestroyed<CNfPbAudioASIO_List> list;
    return list.Get();
}

void CNfPbAudioASIO_List::Add(CNfPbAudioASIO* device) {
    const CGrabSimpleMutex guard(&mutex_, "Add");
    if (std::find(devices_.begin(), devices_.end(), device) == devices_.end()) devices_.push_back(device);
}

void CNfPbAudioASIO_List::Remove(CNfPbAudioASIO* device) {
    const CGrabSimpleMutex guard(&mutex_, "Remove");
    std::erase(devices_, device);
}

bool CNfPbAudioASIO_List::HasData() {
    const CGrabSimpleMutex guard(&mutex_, "HasData");
    return !devices_.empty();
}

void CNfPbAudioASIO_List::AppendData(const std::string& productTitle, std::string& page) {
    const auto appendRow = [&page](const std::vector<std::string>& cells) {
        page += "<tr>";
        for (const std::string& cell : cells) page += "<td>" + HtmlEscapeBasic(cell) + "</td>";
        page += "</tr>";
    };
    const CGrabSimpleMutex guard(&mutex_, "AppendData");
    page += "<h3>" + HtmlEscapeBasic(productTitle) + ": ASIO</h3>";
    page += "<table border=\"0\" cellpadding=\"6\" cellspacing=\"0\">\n";
    appendRow({"Idx", "Thread ID", "Name", "Device", "Buffer Size", "Priority", "Affinity", "Ideal CPU"});
    for (size_t i = 0; i < devices_.size(); ++i) {
        const CNfPbAudioASIO& device = *devices_[i];
        const CNfPbAudioASIO::ThreadState thread = device.GetThreadState();
        appendRow({std::to_string(i) + "/" + std::to_string(devices_.size()), std::to_string(thread.id),
                   device.GetTitle().GetLongestText(), device.GetCurrentDeviceItem().GetLongestText(),
                   std::to_string(device.GetBufferSize()), ThreadPriorityName(thread.priority),
                   std::to_string(thread.affinityMask), "-1"});  // this system has no ideal processors
    }
    page += "</table>";
}
