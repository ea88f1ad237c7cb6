#pragma once

#include <array>

#include "aoip/routing/SxAdvListStabilizer.h"
#include "newframeworklib/holdings/NfSxSrcList.h"

namespace aoip {

// Keeps the tree's lists of advertised sources, one for each block of stream addresses.
class CSxAdvListMgrNf final : private CSxAdvListClient {
public:
    using Lists = std::array<CNfSxSrcList*, CNfSxSrcList::kMaxNumber>;  // null: nobody could use such a source

    void Init(const Lists& lists);
    void PrimeKill() { stabilizer_.PrimeKill(); }
    void Quit() { stabilizer_.Shutdown(); }
    CSxAdvListStabilizer& GetStabilizer() { return stabilizer_; }

private:
    void OnSourcesChanged(const std::vector<SxAdvertisedSource>& sources) override;
    void OnSourcesDeleted(const std::vector<uint32_t>& ids) override;

    Lists lists_{};
    CSxAdvListStabilizer stabilizer_;
};

}  // namespace aoip
