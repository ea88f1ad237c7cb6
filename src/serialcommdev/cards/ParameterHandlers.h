#pragma once

#include <cstdint>
#include <map>
#include <vector>

#include "nfcommonlib/logs/LogMgrClient.h"
#include "serialcommdev/cards/CardValues.h"
#include "serialcommdev/cards/CommandQueue.h"

// Each of these turns the values of one device into items for the card's queue: only those that it has not made
// before, and after Forget all again. Their owner keeps the two operations apart.
namespace serialcommdev {

using QueueItems = std::vector<CCommandQueueItem>;

class CSentValues {
public:
    bool IsNews(int key, uint32_t value);  // and remembers it
    void Forget() { values_.clear(); }

private:
    std::map<int, uint32_t> values_;
};

class CQM424_ParameterHandler : public CSentValues {
public:
    void SetUp(uint8_t registerConstant, bool isVariant);
    QueueItems Propagate(const QM424Values& values);

private:
    uint8_t registerConstant_ = 0;
    bool isVariant_ = false;
};

class CQM432_ParameterHandler : public CSentValues {
public:
    QueueItems Propagate(const QM432Values& values);
};

class CQM468_ParameterHandler : public CSentValues {
public:
    void SetUp();
    QueueItems Propagate(const QM468Values& values);

private:
    CLogMgrClient log_;
};

}  // namespace serialcommdev
