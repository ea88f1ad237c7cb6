#pragma once

#include <functional>
#include <memory>
#include <span>
#include <string>

#include "nfcommonlib/data/encodings/Serialize.h"
#include "nftcp/client/NfTcpClientService.h"

class CNfPresetManager;
class CNfTcpMirror;

// Rebuilds an engine's tree from its snapshot, in an empty mirror. The snapshot may be anything: no count in it is
// believed before its items are there. After a failure the mirror holds what was read so far.
class CNfTcpSnapshotReader {
public:
    using MakePresetManager = std::function<std::unique_ptr<CNfPresetManager>()>;

    CNfTcpSnapshotReader(CNfTcpMirror& tree, MakePresetManager makePresetManager, const CNfTcpClientServices& services)
        : tree_(tree), makePresetManager_(std::move(makePresetManager)), services_(services) {}

    [[nodiscard]] bool ReadHandshake(std::span<const uint8_t> snapshot);
    // Takes only the items that every engine has ever sent, and only in their old order.
    [[nodiscard]] bool ReadHandshakeFixedOrder(std::span<const uint8_t> snapshot);

    const std::string& GetError() const { return error_; }
    int GetAccessLevel() const { return accessLevel_; }

private:
    // Each begins on its item and ends on the last one that belongs to it.
    bool ReadItem();
    bool ReadProductInfo();
    bool ReadInstanceTitle(int instance);
    bool ReadParameters();
    bool ReadParameter(int index);
    bool ReadPresetManager();
    bool ReadCores();
    bool ReadBitmap();
    bool ReadVis();
    bool ReadVisList(int number);
    bool ReadVisListTitles();
    bool ReadVisListData();
    bool ReadUserInterfaceSettings();
    bool OfferToServices();

    // The present item is a count: reads that many objects.
    bool Repeat(int limit, const std::function<bool(int)>& readOne);
    bool NextIsBlob(int id);
    bool NextIsInteger(int id);
    bool Require(bool condition, const char* error = "Serialization error");

    CNfTcpMirror& tree_;
    const MakePresetManager makePresetManager_;
    const CNfTcpClientServices& services_;
    CSerialize in_;
    std::string error_;
    int accessLevel_ = 0;
    bool isConsistent_ = false;  // the closing count of parameters has come, and is right
};
