#pragma once

#include <memory>

class CNfParameter;

// Raises an alarm when one channel of the programme has been clearly louder than the other for a minute and a half: a
// broken lead, or a wrong patch. A single balanced second clears it.
class CChannelImbalanceAlarm {
public:
    std::unique_ptr<CNfParameter> CreateParameter();  // the caller adds it to the tree
    void Update(float leftDb, float rightDb);         // once a second, by CInputMeter

private:
    enum State : int { kBalanced, kRightLouder, kLeftLouder };

    CNfParameter* alarm_ = nullptr;
    int rightLouderS_ = 0, leftLouderS_ = 0;
};
