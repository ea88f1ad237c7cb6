#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <optional>

#include "corvexlib/rds/RdsParameterSet.h"
#include "corvexlib/rds/RdsStatus.h"
#include "corvexlib/rds/ReadMetadataNf.h"
#include "corvexlib/rds/UecpServers.h"
#include "newframeworklib/params/NfParameterCallback.h"
#include "nfcommonlib/timers/UtilityTimer.h"
#include "stereogen/rds/RdsInterface.h"

// What the RDS parameters of the engine do: they set the RDS unit of the stereo generator, run the servers for station
// automation, and show what is on air. Without a generator they are only there, so that their values stay.
class CCorvex_Trevo_RDS : public CNfParameterCallback,
                          private CUtilityTimerCallback,
                          private TessalineCorvex::RdsCallbacks {
public:
    ~CCorvex_Trevo_RDS() override;

    void SetGenerator(RdsGenerator* rds, UecpLinkState* link);  // before Setup; they outlive Stop
    void Setup(const Corvex_Trevo_RDS_Setup& setup);            // while the tree is built

    // For the thread that processes audio.
    void SetAutoStereo(bool isStereo) { isStereo_ = isStereo; }  // what the stereo detector says
    float GetInjectionLevel() const;                             // percent

    const CRdsParameterSet& GetParameters() const { return parameters_; }

    void SignalStop();
    void Stop();  // waits for timers and servers

    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return "CCorvex_Trevo_RDS"; }

private:
    enum class Note { None, TaOff, TaOn };

    void OnTimer(CUtilityTimer* timer) override;
    void OnTaChanged(bool ta) override { taNote_ = ta ? Note::TaOn : Note::TaOff; }

    void Start();
    void MigrateDecimalPi();
    void Apply(const CNfParameter& parameter);
    void ApplyEnable(int mode);
    void ApplyTa(bool ta);
    void ApplyInjectionLevel();
    void ApplyStereoFlag();
    void ApplyAfNetwork(int kind, int network, const std::string& text);
    void ApplyUecpServer(int slot);
    void ApplyUecpAddressing();
    void ApplyDeferred();
    void ApplyGroupSequences();
    void ApplyEonSlot(int slot);
    void ApplyEonAfList(int slot);

    CRdsParameterSet parameters_;
    RdsGenerator* rds_ = nullptr;
    UecpLinkState* link_ = nullptr;
    CUecpServers servers_;
    CReadMetadataNf psReader_, rtReader_;
    std::optional<CRdsStatus> status_;
    CUtilityTimer timer_;

    std::atomic<bool> isStarted_{false};  // settings are loaded
    std::atomic<bool> isStereo_{true};
    std::atomic<int> sentStereo_{-1};
    std::atomic<Note> taNote_{Note::None};

    // Changes that are applied together at the next notice without a parameter. A bit for each slot.
    std::atomic<uint32_t> changedEonSlots_{0}, changedEonAfLists_{0};
    std::atomic<bool> areSequencesChanged_{false};
    std::array<std::array<std::atomic<int>, 3>, kRdsAfParameterNetworks> afResults_{};
};
