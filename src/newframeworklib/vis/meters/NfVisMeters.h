#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <vector>

#include "newframeworklib/vis/NfVis.h"
#include "newframeworklib/vis/meters/NfMeterHistory.h"
#include "newframeworklib/vis/meters/NfMeterSource.h"

// A reader of meters, with what it has read. Its thread alone uses it.
class CNfVisClientMeters : public CNfVisClient {
public:
    int GetVisKind() override { return eNfVis_Meters; }
    void ResetData();  // forgets where it was: the next reading starts afresh

    CNfMeterData data;  // only read
    CNfMeterLayoutGridManager grids;
    bool sourcesChanged = false;  // set when other meters are shown than before; the reader clears it

private:
    friend class CNfVisMeters;
    CNfMeterReader reader_;
};

// The meters of one or several engine blocks. They are refreshed on the vis thread every 20 ms, and what they showed
// stays for 40 s: each reader fetches the moment that belongs to the audio it hears.
class CNfVisMeters : public CNfVis {
public:
    explicit CNfVisMeters(const CStringAbbr& title = {});
    ~CNfVisMeters() override;

    // Before the tree is finalised. Blocks declare their meters with a table (NfMeterTable.h).
    void AddMeterItem(std::unique_ptr<CNfMeterSourceDesc> description);
    void AddLayoutGrid(const CNfMeterLayoutGrid& grid);
    bool fastSet = false;    // refreshed every 10 ms
    bool hideDelay = false;  // the settings page leaves the meter delay out

    // The source's meters (null: all) have come or gone: it is asked again. Any thread.
    void PublishMeterData(CNfMeterSourceCallback* source);

    void SetAtRest(bool on) { isAtRest_ = on; }  // no audio comes: the bars are empty and grey. Any thread

    // The newest values not later than this object time. Levels are the highest since the client's last reading, so no
    // peak is lost however seldom it reads. False when there is nothing new.
    bool GetMeterData(CNfVisClientMeters* client, uint32_t time);

    // For the remote link: the ring of frames, by position. In the client's tree the link fills it.
    int GetRingSize() const { return history_.GetSize(); }
    int GetWritePosition() const { return history_.GetWritePosition(); }
    uint32_t GetFrameTime(int position) const { return history_.GetFrameTime(position); }  // 0 for an empty entry
    bool CopyFrame(int position, CNfMeterData& out) const { return history_.CopyFrame(position, out); }
    void ClearHistory() { history_.Clear(); }
    void AppendFrame(const CNfMeterData& data);
    void EmptyBars(uint32_t time);  // until the next frame, since the engine is silent. Any thread

    // CNfVis
    bool NeedsVisThread() override;
    bool IsIdle() override { return !HasClients(); }
    int GetKind() override { return eNfVis_Meters; }
    void OnVisTick(uint32_t time) override;
    void GetData(CNfVisClient* client, uint32_t time) override;
    void Finalize() override;
    void WriteItems(CSerialize& out) override;
    void ResetItems() override { grids_.grids.clear(); }
    bool ReadItem(CSerialize& in) override;

private:
    struct Source;
    Source& NeedSource(CNfMeterSourceCallback* callback);
    void RefreshItems(bool isAtRest);
    void RefreshVisibility();

    std::vector<std::unique_ptr<CNfMeterSourceDesc>> descriptions_;
    std::vector<std::unique_ptr<Source>> sources_;  // in the order of their first descriptions
    CNfMeterLayoutGridManager grids_;
    bool isFinalized_ = false;
    std::atomic<bool> isAtRest_{false};

    // Of the vis thread.
    CNfMeterData current_;
    std::vector<bool> isShown_;  // for each description
    bool skipsTick_ = false;

    CNfMeterHistory history_;
};
