#pragma once

#include <array>
#include <atomic>

#include "nfcommonlib/data/lists/ClientListMgr.h"

// The two ways on which blocks reach clients; each has one delivering thread at a time.
enum class NfAudioPath { Arrival, Timed };

// Those who get the blocks of one source. Adding and removing waits for deliveries that are running.
template <class Client>
class CNfAudioReceivers {
public:
    CNfAudioReceivers() {
        for (CClientListSrvThread& reader : readers_) clients_.RegisterSrvThread(&reader);
    }

    void Add(Client* client) { count_ += clients_.AddClient(client); }
    void Remove(Client* client) { count_ -= clients_.RemoveClient(client); }

    // On the path's delivering thread, in the order of joining.
    template <class Call>
    void Deliver(NfAudioPath path, Call&& call) {
        if (count_ == 0) return;  // as in most sets most of the time
        CClientListSrvThread& reader = readers_[static_cast<size_t>(path)];
        reader.BeginPass();
        for (int i = 0; i < reader.GetCount(); ++i) call(static_cast<Client&>(*reader.GetClient(i)));
        reader.EndPass();
    }

private:
    std::array<CClientListSrvThread, 2> readers_;
    CClientListMgr clients_;
    std::atomic<int> count_{0};
};
