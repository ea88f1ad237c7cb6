#include "corvex/CorvexAutomation.h"

#include "corvex/Cores.h"
#include "corvex/CorvexSonaplex.h"
#include "nfgpio/actions/ActionKinds.h"
#include "nfgpio/actions/NfGpiActionList.h"
#include "nfgpio/dayparts/NfDaypartItem.h"

void CCorvexAutomation::Declare(CNfBuilder& tree, CNfHttp* http, const std::string& homeFolder) {
    nfgpio::CNfDaypartItem::UseLongEventKeys();
    gpio_.Configure({.owner = this,
                     .builder = &tree,
                     .http = http,
                     .homeFolder = homeFolder,
                     .sxGpio = &sonaplex_.GetGpio(),
                     .routing = &sonaplex_.GetRouting(),
                     .sxGpiPorts = 4,
                     .sxGpoPorts = 4,
                     .localGpis = 8,
                     .localGpos = 2});
    sonaplex_.InitGpio(gpio_.GetSxGpiPortCount(), gpio_.GetSxGpoPortCount(), gpio_);
    gpio_.CreateTaskManager();

    const CNfBuilderContext before = tree.GetContext();
    const int instance = presetCores_.front().instance;
    tree.SetContext({.instance = instance, .core = tree.GetCoreCount(instance) - 1});
    EnterNextCore(tree, MakeTitle("Scheduling|Sched|Sch", "Sched"));
    gpio_.CreateDayparts();
    EnterNextCore(tree, MakeTitle("GPIO", "GPI"));
    gpio_.CreateGpiGpo();
    tree.SetContext(before);
}

void CCorvexAutomation::AddActions(nfgpio::CNfCommonGPIO&, CNfBuilder& tree, nfgpio::CNfGpiActionList& list, int,
                                   bool) {
    const auto offer = [&](const char* key, const char* title) {
        CNfParameter* const target = tree.FindParameterByName(key);
        if (target) list.AddParameterAction(*target).titleOverride = MakeTitle(title);
    };
    offer("local_input_mode", "Local Input Mode|Local Input");
    offer("pb_enabled", "Internal Playback|Internal PB|Int PB");
    list.AddPresetActions(presetCores_, tree, false);
    offer("panel_monitor_power_wake", "");
}

void CCorvexAutomation::Start() {
    gpio_.Finalize();
    gpio_.GetWorker().Start();
}
