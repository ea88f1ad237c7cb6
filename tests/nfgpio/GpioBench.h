#pragma once

#include <mutex>
#include <string>
#include <utility>

#include "aoip/SxRPNf.h"
#include "newframeworklib/presets/NfPresetFileManager.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfCoreDescriptor.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfgpio/NfCommonGPIO.h"
#include "nfgpio/actions/ActionKinds.h"
#include "nfgpio/actions/NfGpiActionList.h"
#include "nftcpweb/NfHttp.h"
#include "support/TempFolder.h"

// A small engine with the GPIO block, whose worker is stepped by hand. It notes what is done to it.
class CGpioEngine : private nfgpio::CNfCommonGPIO_Callback,
                    private CNfParameterCallback,
                    private CNfPresetManagerCallback {
public:
    CGpioEngine(const std::string& home, CVirtualPreset_file& settings) {
        static constexpr NfChoiceRow kModes[] = {{"Off", 0}, {"Auto", 7}};
        static constexpr NfRow kRows[] = {
            NfPresetName("Day"),
            {.key = "play", .title = "Play", .control = nftoggle, .set = NfFlag::xPreset},
            {.key = "mode", .title = "Mode", .control = nfmultistring, .choices = kModes, .set = NfFlag::xPreset},
            {.key = "wake", .title = "Wake", .control = nfcommand, .type = nfnodata},
            {.key = "name", .control = nfedit, .type = nfstring, .set = NfFlag::xPreset},
            {.key = "password", .control = nfedit, .type = nfstring, .editStyle = kNfEditPassword},
            {.key = "hidden", .set = NfFlag::WebHidden},
            {.key = "dead", .title = "Dead", .control = nfalarm, .max = 1, .set = NfFlag::xPreset},
            {.key = "dead2", .title = "Dead", .control = nfalarm, .max = 1, .set = NfFlag::xPreset},
            {.key = "balance", .title = "Balance", .control = nfalarm, .max = 2, .set = NfFlag::xPreset}};
        tree.primaryFile = &settings;
        tree.usesVisualisation = false;
        tree.SetContext({MakeTitle("Corvex", "CVX"), MakeTitle("Proc", "proc"), {}, 0, 0});
        presets = &tree.AddPresetManager(
            std::make_unique<CNfPresetFileManager>(MakeTitle("Presets"), "amx", "Preset", (home + "presets/").c_str()));
        presets->callbacks.AddCallback(this);
        CNfTableDeclarer(tree, this).Declare(kRows);
        presetCore_ = tree.GetContext();
        tree.SetContext({{}, MakeTitle("GPIO", "GPI"), {}, 0, 1});
        gpio.Configure({.owner = this,
                        .builder = &tree,
                        .http = &http,
                        .homeFolder = home,
                        .sxGpio = &network,
                        .routing = &routing_,
                        .sxGpiPorts = 1,
                        .sxGpoPorts = 1,
                        .localGpis = 8,
                        .localGpos = 2,
                        .ledGroups = {{{MakeTitle("Red", "led_red")}, MakeTitle("Front")}}});
        network.Init(gpio.GetSxGpiPortCount(), gpio.GetSxGpoPortCount(), &gpio);
        gpio.CreateTaskManager();
        gpio.CreateDayparts();
        gpio.CreateGpiGpo();
        tree.Finalize();
        gpio.Finalize();
    }
    ~CGpioEngine() override {
        http.Stop();
        network.Stop();
        gpio.Shutdown();
        tree.Destroy();
    }

    CNfParameter& operator[](const std::string& key) {
        CNfParameter* const found = tree.FindParameterByName(key.c_str());
        if (!found) throw std::runtime_error("no parameter " + key);
        return *found;
    }
    // "key=value;key=value"
    void Set(const std::string& pairs) {
        for (const std::string& pair : SplitString(pairs, ';')) {
            CNfParameter& parameter = (*this)[CutAtChar(pair, '=')];
            const std::string value = pair.substr(pair.find('=') + 1);
            EXPECT_TRUE(parameter.Accepts(value)) << pair;
            parameter.SetText(value, NF_CLIENT);
        }
    }
    std::string Shown(const std::string& key) {
        CStringAbbr title;
        (*this)[key].GetTitleWithValue(title);
        return title.GetLongestText();
    }
    // One pass of the worker; answers what was done since the last time.
    std::string Step() {
        gpio.GetWorker().RunPass();
        const std::scoped_lock lock(mutex_);
        return std::exchange(done_, "");
    }

    nfgpio::CNfCommonGPIO gpio;
    aoip::CSxGPIO network;
    CNfBuilder tree;
    CNfHttp http;
    CNfPresetManager* presets = nullptr;

private:
    void AddActions(nfgpio::CNfCommonGPIO&, CNfBuilder&, nfgpio::CNfGpiActionList& list, int, bool) override {
        for (const char* const key : {"play", "mode", "wake"}) list.AddParameterAction((*this)[key]);
        list.AddPresetActions({&presetCore_, 1}, tree, false);
    }
    void NfParameterCallback(CNfParameterCallback*, CNfParameter* parameter, int kind, void* data) override {
        if (!parameter || parameter->controlType == nfalarm) return;
        if (kind == NfKind::ClientChanged) Note(parameter->key + "=" + parameter->GetValueText());
        if (kind == NfKind::Command) Note(parameter->key + "!" + (data ? static_cast<const char*>(data) : ""));
    }
    void OnPresetManagerEvent(CNfParameterCallback*, CNfPresetManager*, int event) override {
        if (event == Loaded) Note((*this)["presetname"].GetValueText());
    }
    void Note(const std::string& text) {
        const std::scoped_lock lock(mutex_);
        done_ += (done_.empty() ? "" : " ") + text;
    }

    aoip::CSxRPNf routing_;
    CNfBuilderContext presetCore_;
    std::mutex mutex_;
    std::string done_;
};

class CGpioBench : public CTempFolderTest {
protected:
    CGpioBench() {
        EXPECT_TRUE(platform::MakeFolders("presets"));
        for (const char* const name : {"Day", "Night", "Night 2"}) WritePreset(name);
        Restart();
    }
    ~CGpioBench() override {
        engine_.reset();
        platform::StopTicksForTest(false);
        platform::SetTickOffsetForTest(0);
        platform::SetCalendarOffsetForTest(0);
    }

    static void WritePreset(const std::string& name) {
        EXPECT_TRUE(platform::WriteWholeFile("presets/" + name + ".amx", "[Preset]\npresetname=" + name + "\n"));
    }
    void WriteTask(const std::string& name, const std::string& steps) {
        const std::vector<std::string> list = SplitString(steps, ';');
        std::string text = "[Task]\n; a comment\n";
        for (size_t i = 0; i < list.size(); ++i) text += "step" + std::to_string(i + 1) + "=" + list[i] + "\n";
        EXPECT_TRUE(platform::WriteWholeFile("tasks/" + name + ".task", text));
        Engine().gpio.GetTaskManager()->RefreshList();
    }
    void Restart() {
        if (engine_) engine_->tree.SaveState();
        engine_.reset();
        engine_ = std::make_unique<CGpioEngine>(folder_ + "/", settings_);
    }
    CGpioEngine& Engine() { return *engine_; }

private:
    CVirtualPreset_file settings_;
    std::unique_ptr<CGpioEngine> engine_;
};
