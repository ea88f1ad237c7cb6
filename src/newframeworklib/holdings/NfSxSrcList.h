#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "nfcommonlib/threads/SimpleMutex.h"

class CNfSxSrcList;

// One source that is advertised on the audio-over-IP network.
class CNfSxSrcItem {
public:
    void RebuildSearchTerms();                    // and numberText
    std::string GetColumnText(int column) const;  // 0 number, 1 name, 2 device

    int32_t value = 0;     // free for its user
    uint32_t channel = 0;  // the stream's multicast group in host order; 0 and 0xFFFFFFFF: none
    std::string name, device;
    std::string numberText;                // "5" for 239.192.0.5
    std::vector<std::string> searchTerms;  // of the three columns, as MakeKeyText gives them
};

struct CNfSxSrcNotification {
    enum Kind : int { BeforeUpdate = 1, Updated, BeforeRemove, Removed };

    CNfSxSrcList* list = nullptr;
    int kind = 0;
    std::span<const CNfSxSrcItem> changed;
    std::span<const uint32_t> removed;  // channels
};

class CNfSxSrcListClient {
public:
    virtual ~CNfSxSrcListClient() = default;
    // On the thread that makes the change, with the list locked. No client is added or removed from here.
    virtual void OnSxSrcListChanged(const CNfSxSrcNotification& notification) = 0;
};

// The sources of one stream kind, by ascending channel. Any thread may use it; whoever keeps an entry, or needs several
// answers that agree, holds its lock.
class CNfSxSrcList {
public:
    enum Number : int { Standard, Surround, Mpx, kMaxNumber };
    static constexpr int kMaxEntries = 65536;  // further sources are left out
    static constexpr size_t kMaxTextBytes = 255;

    explicit CNfSxSrcList(int number) : number_(number) {}
    int GetNumber() const { return number_; }

    void Lock() { sourceLock_.Lock("CNfSxSrcList::Lock"); }
    void Unlock() { sourceLock_.Unlock(); }
    CSimpleMutex* GetLock() { return &sourceLock_; }  // for a guard

    int GetCount();
    const CNfSxSrcItem* GetItem(int index);  // null out of range
    const CNfSxSrcItem* Find(uint32_t channel);
    // -1 when it is not there; with nearest the first entry above it then, where there is one.
    int FindIndexByChannel(uint32_t channel, bool nearest);

    // Clients hear only of what really changes.
    void Update(std::vector<CNfSxSrcItem> items);
    void Remove(std::vector<uint32_t> channels);

    void AddClient(CNfSxSrcListClient* client);
    void RemoveClient(CNfSxSrcListClient* client);

private:
    std::vector<CNfSxSrcItem>::iterator PlaceOf(uint32_t channel);
    void Tell(const CNfSxSrcNotification& notification);

    const int number_;
    CSimpleMutex sourceLock_{"CNfSxSrcList::mutexSrcList"};
    CSimpleMutex clientLock_{"CNfSxSrcList::mutexClientList"};  // taken after the other one
    std::vector<CNfSxSrcItem> items_;
    std::vector<CNfSxSrcListClient*> clients_;
};
