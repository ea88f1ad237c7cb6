#pragma once

#include <cstdint>
#include <deque>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "newframeworklib/params/NfListenerList.h"
#include "newframeworklib/vis/data/NfVisDataMetadata.h"

class CNfVisData;

enum : int { kNfVisDataUncoded = 200, kNfVisDataAdpcm = 202 };  // kinds of codec
constexpr int kNfVisDataSpectrumKind = 1;  // kind of data: described by NfSpectrumDescription; codecs obey options

// How a stream travels over links up to a rate.
struct CNfVisDataCodecConfig {
    int kind = kNfVisDataUncoded;
    int threshold = -1;   // bytes per second
    std::string options;  // "fps_cap=20 kbps_cap=150"
};

struct CNfVisDataConfig {
    int dataKind = 0;
    // The first serves fast links; the others have a codec and stand in falling order of their thresholds.
    std::vector<CNfVisDataCodecConfig> codecs = std::vector<CNfVisDataCodecConfig>(1);
    int descriptorSize = 1000;
    int dataLength = 0;  // bytes in a frame
    int slotCount = 1000;
    int maxItemSize = 1200;  // bytes of metadata and data
};

// One frame of a stream.
struct CNfVisDataItem {
    uint32_t tag = 0;  // the object time to which it belongs
    uint16_t sequence = 0;
    bool metadataChanged = false;  // since the item before
    std::vector<uint8_t> header;   // the metadata, in its compact encoding
    std::vector<uint8_t> data;
};

// Reads a stream: it is told of every frame, or polls for the one of a moment.
class CNfVisDataClient : public CNfVisDataMetadataMgr_Callback {
public:
    CNfVisDataClient() = default;
    CNfVisDataClient(const CNfVisDataClient&) = delete;
    CNfVisDataClient& operator=(const CNfVisDataClient&) = delete;
    ~CNfVisDataClient() override { Detach(); }  // whoever overrides OnItem detaches in his own destructor

    void Attach(CNfVisData* stream);    // null detaches
    void Detach() { Attach(nullptr); }  // returns when no other thread is inside OnItem
    CNfVisData* GetStream() const { return stream_; }

    virtual void OnItem(CNfVisData*, uint32_t /*tag*/, const CNfVisDataItem*) {}  // on the thread that commits it

    bool ReadFrame(const CNfVisDataItem* item);  // brings the metadata up to it; true when that changed it
    // The frame that FindItem gives, with its metadata read; valid until the next call. Null when there is none.
    const CNfVisDataItem* GetRecord(uint32_t tag, bool* isNew);

    CNfVisDataMetadataMgr metadata;

private:
    CNfVisData* stream_ = nullptr;
    std::vector<uint8_t> header_;  // that was read last
    std::optional<CNfVisDataItem> record_;
};

// A named stream of frames that the engine computes, such as spectra, with the last ones in a ring. One thread writes
// it: the producer in the engine, the link in a client. That is never an audio thread, as the frame is coded and sent
// inside CommitItem.
class CNfVisData : public CNfVisDataMetadataMgr {
public:
    CNfVisData(const CNfVisDataConfig& config, std::string name);

    const std::string& GetName() const { return name_; }
    const CNfVisDataConfig& GetConfig() const { return config_; }
    // Tells clients what the frames mean. They get it once, with the tree.
    std::vector<uint8_t> GetDescriptor() const;
    void SetDescriptor(Bytes bytes);

    // --- The writer --------------------------------------------------------------------------------------------------
    bool HasClients() const { return clients_.GetCount() > 0; }  // without any, there is no need to produce
    // Room for the data of the next frame, which gets the metadata as it is now; none when both do not fit.
    std::optional<std::span<uint8_t>> AllocItem(size_t dataBytes);
    void CommitItem(uint32_t tag);  // tags grow and are never 0

    // --- Readers; they get copies ------------------------------------------------------------------------------------
    // The oldest frame that is not before the tag, else the newest. False when the ring is empty.
    [[nodiscard]] bool FindItem(uint32_t tag, CNfVisDataItem& out) const;
    [[nodiscard]] bool LastItem(CNfVisDataItem& out) const;
    void RegisterClient(CNfVisDataClient* client);
    void UnregisterClient(CNfVisDataClient* client);

protected:
    // One at a time, and the count has changed already.
    virtual void OnClientRegistered(CNfVisDataClient*) {}
    virtual void OnClientUnregistered(CNfVisDataClient*) {}
    int GetClientCount() const { return clients_.GetCount(); }

private:
    const CNfVisDataConfig config_;
    const std::string name_;

    // Of the writer.
    CNfVisDataItem next_;  // after a commit it has the buffers of the frame that left the ring
    std::vector<uint8_t> header_;
    bool isHeaderNew_ = false;
    uint16_t sequence_ = 0;

    mutable CSimpleCritSec ringLock_{"CNfVisData::mutexRing"};
    std::deque<CNfVisDataItem> ring_;  // the oldest first
    std::vector<uint8_t> descriptor_;

    CSimpleMutex registrationLock_{"CNfVisData::mutexClientList"};
    CNfListenerList<CNfVisDataClient> clients_;
};
