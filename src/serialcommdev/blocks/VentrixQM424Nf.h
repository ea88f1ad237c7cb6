#pragma once

#include <atomic>
#include <string>

#include "newframeworklib/params/NfParameterCallback.h"
#include "serialcommdev/blocks/QM424Pages.h"
#include "serialcommdev/cards/VentrixQM424.h"

namespace serialcommdev {

// The appliance's processor card as parameters: its inputs and outputs, bypasses, encoders and metadata.
// It outlives both trees, and is stopped before the engine's goes.
class CVentrixQM424Nf : private CNfParameterCallback, private CVentrixQM424_Callback {
public:
    ~CVentrixQM424Nf() override { Stop(); }

    // --- While the trees are built ---
    void DeclareConfig(CNfBuilder& config) { DeclareQM424Settings(config, settings_); }
    bool IsEnabled() const;
    // Starts the card and declares its pages in the current core. True also when the card is not to be used.
    [[nodiscard]] bool Build(CNfBuilder& tree, const QM424Capabilities& capabilities);
    const std::string& GetError() const { return error_; }

    // --- Any thread ---
    void Maintain(platform::TickMs now);  // every 100 ms
    void Stop() { manager_.Stop(); }
    void StopForUpdate();  // the display stays lit
    CVentrixQM424& GetManager() { return manager_; }

    // --- Idle: no program switches these on ---
    QM424Settings& GetSettings() { return settings_; }  // before DeclareConfig a product may give them other defaults
    void SetInnerCallback(CVentrixQM424_Callback* callback) { innerCallback_ = callback; }
    bool HasPowerFailed() const { return hasPowerFailed_; }

private:
    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return "CVentrixQM424Nf"; }
    void OnReinit(int tryNumber) override;
    bool OnHandlerEvent(const CardEvent& event) override;
    void OnFrontPanelBits(uint8_t bits) override;
    void ShowStatus();
    void ShowMetadata();

    QM424Settings settings_;
    QM424Values registers_;
    QM432Values encoders_;
    CVentrixQM424_Callback* innerCallback_ = nullptr;
    std::string error_;
    std::atomic<bool> hasPowerFailed_{false};

    // Owned by the tree; null where the card has no such page.
    CNfParameter *queueStatus_ = nullptr, *cardStatus_ = nullptr, *sdiEmbed_ = nullptr, *clockSource_ = nullptr;
    CNfParameter *metadataState_ = nullptr, *metadataMode_ = nullptr, *metadataDialnorm_ = nullptr;
    platform::TickMs statusTime_ = 0;

    CVentrixQM424 manager_;
};

}  // namespace serialcommdev
