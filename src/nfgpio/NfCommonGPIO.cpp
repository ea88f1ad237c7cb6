#include "nfgpio/NfCommonGPIO.h"

#include <algorithm>

#include "aoip/SxRPNf.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfgpio/actions/ActionKinds.h"
#include "nfgpio/dayparts/NfDaypartManager.h"
#include "nfgpio/inputs/NfGpiManager.h"

namespace nfgpio {
namespace {

constexpr int kEventCount = 26, kEventsPerPage = 2;
constexpr int kLocalGroupSize = 4, kPinsPerPort = aoip::CSxGPIO::kPinsPerPort;

CStringAbbr Title(const std::string& variants, const std::string& identifier = "") {
    return MakeTitle(variants.c_str(), identifier.c_str());
}

// "GPI A-D" for the kind "GPI" and the contacts 0 to 3.
CStringAbbr LocalGroupTitle(const char* kind, int first, int last) {
    return Title(FormatString("%s %c-%c", kind, 'A' + first, 'A' + last),
                 ToLowerString(FormatString("%s_%c_%c", kind, 'A' + first, 'A' + last)));
}

// The routing protocol calls the ports of both directions GPO.
CStringAbbr SxGroupTitle(const char* kind, int port) {
    return Title(FormatString("Sonaplex %s %i|SX %s %i|SX %i", kind, port, kind, port, port),
                 FormatString("sx_gpo_%i", port));
}

CStringAbbr SxPinTitle(const char* kind, int port, int pin) {
    return Title(FormatString("%s %i %c", kind, port, 'A' + pin),
                 ToLowerString(FormatString("sx%s_%i_%c", kind, port, 'A' + pin)));
}

}  // namespace

CNfCommonGPIO::CNfCommonGPIO() = default;

CNfCommonGPIO::~CNfCommonGPIO() {
    worker_.Stop();
    tasks_.reset();  // its thread and its timer call into the others
}

// --- Declaring ---

void CNfCommonGPIO::CreateTaskManager() {
    tasks_ = std::make_unique<CNfTaskMgr>();
    tasks_->Init({.builder = setup_.builder, .http = setup_.http, .folder = setup_.homeFolder + "tasks/"});
}

CVirtualPresetManager* CNfCommonGPIO::GetTaskFileManager() {
    return tasks_->GetFiles();
}

void CNfCommonGPIO::AddDefaultActions(CNfGpiActionList& list, int position, bool isDaypart) {
    list.AddDisableAction();
    if (tasks_) list.AddAction(std::make_unique<CNfGpiAction_Task>(*tasks_));
    setup_.owner->AddActions(*this, *setup_.builder, list, position, isDaypart);
}

void CNfCommonGPIO::CreateDayparts() {
    CNfDaypartManagerSetup dayparts{.builder = setup_.builder, .worker = &worker_, .groupSize = kEventsPerPage};
    for (int i = 0; i < kEventCount; ++i) {
        AddDefaultActions(dayparts.events.emplace_back(std::make_unique<CNfDaypartItem>())->selectors.actions, i, true);
    }
    dayparts_ = std::make_unique<CNfDaypartManager>();
    dayparts_->Init(std::move(dayparts));
}

void CNfCommonGPIO::CreateGpiGpo() {
    CreateGpis();
    CreateGpos();
}

void CNfCommonGPIO::CreateGpis() {
    CNfGpiManagerSetup gpis{.builder = setup_.builder, .worker = &worker_};
    for (int i = 0; i < setup_.localGpis; ++i) AddLocalGpi(gpis, i);
    for (int i = 0; i < setup_.sxGpiPorts * kPinsPerPort; ++i) AddSxGpi(gpis, i / kPinsPerPort + 1, i % kPinsPerPort);
    setup_.owner->AdjustGpiSetup(*this, gpis);
    gpis.groupSize = kLocalGroupSize;
    gpis.separateMain = true;
    gpis_ = std::make_unique<CNfGpiManager>();
    gpis_->Init(std::move(gpis));
}

CNfGpiItem& CNfCommonGPIO::AddGpi(CNfGpiManagerSetup& gpis, std::vector<int>& positions) {
    positions.push_back(static_cast<int>(gpis.items.size()));
    CNfGpiItem& item = *gpis.items.emplace_back(std::make_unique<CNfGpiItem>());
    AddDefaultActions(item.selectors.actions, positions.back(), false);
    return item;
}

void CNfCommonGPIO::AddLocalGpi(CNfGpiManagerSetup& gpis, int index) {
    const int first = index - index % kLocalGroupSize;
    CNfGpiItem& item = AddGpi(gpis, localInputs_);
    item.functionTitle = FormatString("GPI %c", 'A' + index);
    item.groupTitle = LocalGroupTitle("GPI", first, first + kLocalGroupSize - 1);
    setup_.owner->ConfigureGpi(*this, item, index);
}

void CNfCommonGPIO::AddSxGpi(CNfGpiManagerSetup& gpis, int port, int pin) {
    CNfGpiItem& item = AddGpi(gpis, sxInputs_);
    item.shortName = FormatString("%i%c", port, 'A' + pin);
    item.name = "SX" + item.shortName;
    item.title = SxPinTitle("GPI", port, pin);
    item.functionTitle = item.title.GetLongestText();
    item.groupTitle = SxGroupTitle("GPI", port);
    item.groupSize = kPinsPerPort;
    if (pin != 0 || !setup_.routing) return;
    sxPorts_.push_back(&setup_.routing->AddGpoParams());
    for (CNfParameter* const ofPort : sxPorts_.back()->GetParameters()) item.extraBefore.push_back(ofPort);
    item.extraBefore.back()->Set(NfFlag::BreakAfter);  // a column of their own
}

void CNfCommonGPIO::CreateGpos() {
    CNfGpoManagerSetup gpos{.builder = setup_.builder, .worker = &worker_, .callback = this, .gpiManager = gpis_.get()};
    setup_.owner->AdjustGpoSetup(gpos);
    const auto add = [&gpos](const CStringAbbr& title, const CStringAbbr& groupTitle) {
        CNfGpoDest* const output = gpos.outputs.emplace_back(std::make_unique<CNfGpoDest>()).get();
        output->title = title;
        output->groupTitle = groupTitle;
        return output;
    };
    for (int i = 0; i < setup_.localGpos; ++i) {
        const int first = i - i % kLocalGroupSize, last = std::min(first + kLocalGroupSize, setup_.localGpos) - 1;
        localOutputs_.push_back(add(Title(FormatString("GPO %c", 'A' + i), FormatString("gpo_%c", 'a' + i)),
                                    LocalGroupTitle("GPO", first, last)));
    }
    for (int i = 0; i < setup_.sxGpoPorts * kPinsPerPort; ++i) {
        const int port = i / kPinsPerPort + 1;
        sxOutputs_.push_back(add(SxPinTitle("GPO", port, i % kPinsPerPort), SxGroupTitle("GPO", port)));
    }
    for (CNfGpoLedGroup& group : setup_.ledGroups) {
        for (const CStringAbbr& title : group.entryTitles) {
            CNfGpoDest* const led = add(title, group.title);
            led->kindTitle = MakeTitle("Status LEDs|LEDs", "leds");
            group.outputs.push_back(led);
        }
    }
    gpos_ = std::make_unique<CNfGpoManager>();
    gpos_->Init(std::move(gpos));
}

void CNfCommonGPIO::PutSxInputsAtRest() {
    for (int port = 0; port < std::ssize(sxPorts_); ++port)
        setup_.sxGpio->SetHasDevice(port, !sxPorts_[port]->GetSourceAddress().GetValueText().empty());
    for (int i = 0; i < kPinsPerPort * std::ssize(sxPorts_); ++i) {
        const aoip::SxContact contact = setup_.sxGpio->GetContact(i);
        gpis_->GetItem(sxInputs_[i])->SetAtRest(contact.level, !contact.hasDevice);
    }
}

void CNfCommonGPIO::Finalize() {
    PutSxInputsAtRest();
    if (gpis_) gpis_->Finalize();
    if (gpos_) gpos_->Finalize();
    if (dayparts_) dayparts_->BindActions();
}

// --- Levels ---

void CNfCommonGPIO::SetLocalGpiBits(int word) {
    worker_.Post([this, word] {
        for (size_t i = 0; i < localInputs_.size(); ++i) gpis_->SetInput(localInputs_[i], (word >> i & 1) == 0);
    });
}

int CNfCommonGPIO::GetLocalGpoBits() const {
    int word = 0;
    for (size_t i = 0; i < localOutputs_.size(); ++i) word |= localOutputs_[i]->IsOn() << i;
    return word;
}

void CNfCommonGPIO::OnGpoOutputsChanged(CNfGpoManager&) {
    if (!setup_.sxGpio) return;
    for (int i = 0; i < std::ssize(sxOutputs_); ++i) setup_.sxGpio->SetBit(i, true, sxOutputs_[i]->IsOn(), 0);
}

// The levels are read here: a pulse may be over before the worker comes to it.
void CNfCommonGPIO::OnSxGpioChanged(aoip::CSxGPIO& gpio) {
    setup_.routing->WakeServer();
    std::vector<aoip::SxContact> contacts;
    for (int i = 0; i < std::ssize(sxInputs_); ++i) contacts.push_back(gpio.GetContact(i));
    worker_.Post([this, contacts] {
        for (size_t i = 0; i < contacts.size(); ++i) {
            if (contacts[i].isTold) gpis_->SetInput(sxInputs_[i], contacts[i].level);
        }
    });
}

// --- The end ---

void CNfCommonGPIO::SuspendTimers() {
    worker_.RequestStop();
    if (tasks_) tasks_->SuspendTimer();
}

void CNfCommonGPIO::Shutdown() {
    worker_.Stop();
    if (tasks_) tasks_->Shutdown();
    if (dayparts_) dayparts_->Stop();
    if (gpis_) gpis_->Stop();
}

}  // namespace nfgpio
