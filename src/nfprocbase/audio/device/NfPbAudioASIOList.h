#pragma once

#include <string>
#include <vector>

#include "nfcommonlib/threads/SimpleMutex.h"

class CNfPbAudioASIO;

// All sound-card devices of the process that are started, for the threads page.
class CNfPbAudioASIO_List {
public:
    static CNfPbAudioASIO_List& Get();

    void Add(CNfPbAudioASIO* device);  // once, however often it is called
    void Remove(CNfPbAudioASIO* device);

    bool HasData();
    void AppendData(const std::string& productTitle, std::string& page);  // as HTML

private:
    CSimpleMutex mutex_{"CNfPbAudioASIO_List::mutex"};
    std::vector<CNfPbAudioASIO*> devices_;
};
