#include "corvex/StatusRows.h"

#include <vector>

std::unique_ptr<CNfParameter> MakeStateAlarm(const NfRow& row) {
    std::unique_ptr<CNfParameter> parameter = NfMakeParameter(row);
    auto states = std::make_shared<std::vector<CNfParameterMultistringItem>>(*parameter->GetMultistringList());
    for (size_t i = 1; i < states->size(); ++i) (*states)[i].alarm = true;
    parameter->SetMultistringList(std::move(states));
    return parameter;
}
