#pragma once

#include <memory>
#include <string>
#include <vector>

#include "aoip/sxrp/SxGPIO.h"
#include "nfcommonlib/text/StringAbbr.h"
#include "nfgpio/base/GpioWorker.h"
#include "nfgpio/outputs/NfGpoManager.h"

class CNfBuilder;
class CNfHttp;
class CVirtualPresetManager;
namespace aoip {
class CSxRPNf;
class CSxRPNf_GPO_Params;
}  // namespace aoip

namespace nfgpio {

class CNfCommonGPIO;
class CNfDaypartManager;
class CNfGpiActionList;
class CNfTaskMgr;
struct CNfGpiManagerSetup;

// What the product adds, while the tree is declared.
class CNfCommonGPIO_Callback {
public:
    // For each input and each event, behind "Disable" and "Task".
    virtual void AddActions(CNfCommonGPIO& gpio, CNfBuilder& tree, CNfGpiActionList& list, int position,
                            bool isDaypart) = 0;
    virtual void AdjustGpoSetup(CNfGpoManagerSetup&) {}

    // --- Idle: no program switches these on ---
    virtual void AdjustGpiSetup(CNfCommonGPIO&, CNfGpiManagerSetup&) {}
    virtual void ConfigureGpi(CNfCommonGPIO&, CNfGpiItem&, int /*localIndex*/) {}

protected:
    ~CNfCommonGPIO_Callback() = default;
};

// Idle: no program has any. Status LEDs whose meaning the operator chooses, like that of any output.
struct CNfGpoLedGroup {
    std::vector<CStringAbbr> entryTitles;  // each with its identifier
    CStringAbbr title;
    std::vector<const CNfGpoDest*> outputs;  // filled by CreateGpiGpo
};

struct CNfCommonGPIOSetup {
    CNfCommonGPIO_Callback* owner = nullptr;
    CNfBuilder* builder = nullptr;
    CNfHttp* http = nullptr;  // for the page of the task scripts; may be absent
    std::string homeFolder;   // ends with a separator
    // Both or neither. The owner initialises the first with the port counts and this block as its callback.
    aoip::CSxGPIO* sxGpio = nullptr;
    aoip::CSxRPNf* routing = nullptr;
    int sxGpiPorts = 0, sxGpoPorts = 0;
    int localGpis = 0, localGpos = 0;
    std::vector<CNfGpoLedGroup> ledGroups;
};

// The engine's automation: contacts of the back panel and of the audio-over-IP network, dayparts and task scripts.
// Inputs, outputs and dayparts live on one worker thread, so whoever reports a level waits for nothing.
// It must outlive the tree, whose parameters call into it.
class CNfCommonGPIO : public aoip::CSxGPIO_Callback, private CNfGpoManagerCallback {
public:
    CNfCommonGPIO();
    ~CNfCommonGPIO();

    // --- Declaring, in this order. Dayparts and contacts each go into the builder's current core ---------------------
    void Configure(const CNfCommonGPIOSetup& setup) { setup_ = setup; }
    int GetSxGpiPortCount() const { return setup_.sxGpiPorts; }
    int GetSxGpoPortCount() const { return setup_.sxGpoPorts; }
    void CreateTaskManager();
    void CreateDayparts();
    void CreateGpiGpo();

    // --- Once the tree is final --------------------------------------------------------------------------------------
    void Finalize();
    CGpioWorker& GetWorker() { return worker_; }  // nothing moves until it is started
    CNfTaskMgr* GetTaskManager() { return tasks_.get(); }

    // --- The back panel; any thread but audio threads. Bit 0 is contact A --------------------------------------------
    void SetLocalGpiBits(int word);  // active low: 0xFF is "all open". Only real readings, never a start value
    int GetLocalGpoBits() const;

    void SuspendTimers();  // waits for nothing
    void Shutdown();

    // --- Idle: no program switches these on ---
    CVirtualPresetManager* GetTaskFileManager();
    const std::vector<CNfGpoLedGroup>& GetLedGroups() const { return setup_.ledGroups; }

private:
    void AddDefaultActions(CNfGpiActionList& list, int position, bool isDaypart);
    void CreateGpis();
    CNfGpiItem& AddGpi(CNfGpiManagerSetup& gpis, std::vector<int>& positions);
    void AddLocalGpi(CNfGpiManagerSetup& gpis, int index);
    void AddSxGpi(CNfGpiManagerSetup& gpis, int port, int pin);
    void CreateGpos();
    void PutSxInputsAtRest();
    void OnGpoOutputsChanged(CNfGpoManager& manager) override;
    void OnSxGpioChanged(aoip::CSxGPIO& gpio) override;

    CNfCommonGPIOSetup setup_;
    std::unique_ptr<CNfTaskMgr> tasks_;
    std::unique_ptr<CNfDaypartManager> dayparts_;
    std::unique_ptr<CNfGpiManager> gpis_;
    std::unique_ptr<CNfGpoManager> gpos_;
    std::vector<int> localInputs_, sxInputs_;  // positions in the GPI manager's list
    std::vector<const CNfGpoDest*> localOutputs_, sxOutputs_;
    std::vector<const aoip::CSxRPNf_GPO_Params*> sxPorts_;  // of the inputs
    CGpioWorker worker_;                                    // the last member: its thread uses the others
};

}  // namespace nfgpio
