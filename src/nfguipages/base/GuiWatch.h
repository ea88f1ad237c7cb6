#pragma once

#include <deque>
#include <functional>
#include <mutex>
#include <string>
#include <vector>

#include "newframeworklib/holdings/NfFileTransfer.h"
#include "newframeworklib/tree/NfCoreDescriptor.h"
#include "newframeworklib/tree/NfObjectClient.h"
#include "nfguipages/base/GuiRelay.h"

// The model calls its listeners on whatever thread made the change, mostly a thread of the link. No GUI class listens
// directly: it holds one of these watchers, whose handler runs later, on the GUI thread.
//
//     CGuiParameterWatch watch_{[this](CNfParameter& parameter, int kind) { ShowValue(); }};
//     watch_.Watch(parameter);
//     parameter->SetValue(&watch_, 5, NF_CLIENT);  // as the sender, it does not hear its own change
//
// All operations are for the GUI thread. Nothing arrives after a watcher is stopped or deleted, and a handler may do
// either. What is watched must live until then.
namespace nfgui {

// Follows any number of parameters. The kind is one of NfKind. A notice that is already waiting is not entered again,
// so a storm of changes costs one call for each parameter; the handler reads the value that is current then.
class CGuiParameterWatch final : public CNfParameterCallback {
public:
    using Handler = std::function<void(CNfParameter& parameter, int kind)>;

    // A widget makes its parameters watched ones, which the engine then keeps up to date.
    explicit CGuiParameterWatch(Handler handler, const char* name = "CGuiParameterWatch", bool isWidget = true);
    ~CGuiParameterWatch() override { Stop(); }

    void Watch(CNfParameter* parameter);  // null is ignored
    void Stop();

    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return name_; }
    bool CountsAsClient() override { return isWidget_; }

private:
    struct Notice {
        CNfParameter* parameter;
        int kind;

        bool operator==(const Notice&) const = default;
    };

    void DeliverOldest();

    const Handler handler_;
    const char* const name_;
    const bool isWidget_;
    std::vector<CNfParameter*> watched_;

    std::mutex mutex_;
    std::deque<Notice> waiting_;
    CGuiRelay relay_;
};

constexpr bool IsValueChange(int kind) {
    return kind == NfKind::Changed || kind == NfKind::ClientChanged;
}

// Follows one core. The kind is one of CNfCoreDescriptorCallback.
class CGuiCoreWatch final : private CNfCoreDescriptorCallback {
public:
    explicit CGuiCoreWatch(std::function<void(int kind)> handler) : handler_(std::move(handler)) {}
    ~CGuiCoreWatch() override { Watch(nullptr); }

    void Watch(CNfCoreDescriptor* core);  // in place of the last; null stops

private:
    void OnCoreDescriptorEvent(CNfParameterCallback* source, CNfCoreDescriptor* core, int kind) override;

    const std::function<void(int kind)> handler_;
    CNfCoreDescriptor* core_ = nullptr;
    CGuiRelay relay_;
};

// Follows a whole tree on behalf of an object client, which is never registered itself and gets its calls on the GUI
// thread: all but those of parameters, of which a tree has hundreds in a second, and a window needs a few.
class CGuiTreeWatch final : public CNfObjectClient {
public:
    explicit CGuiTreeWatch(CNfObjectClient& target);
    ~CGuiTreeWatch() override { Watch(nullptr); }

    void Watch(CNfObjectServer* tree);  // in place of the last; null stops

    const char* GetCallbackName() override { return "CGuiTreeWatch"; }
    void OnConnectionLost() override;
    void OnInstanceTitleChanged(int instance, const CNfTitle& title) override;
    void OnCoreTitleChanged(int instance, int core, const CNfTitle& title) override;
    void OnVisListTitleChanged(int list, const CNfTitle& title) override;
    void OnAudioListTitleChanged(int list, const CNfTitle& title) override;
    void OnAudioSetTitleChanged(CNfAudioSet* set) override;
    void OnAudioSetMetadataChanged(CNfAudioSet* set) override;
    void OnAudioSetStatusChanged(CNfAudioSet* set) override;
    void OnVisGraphDataListTitleChanged(CNfVis* vis, int list) override;

private:
    template <class Operation, class... Arguments>
    void Forward(Operation operation, const Arguments&... arguments);

    CNfObjectClient& target_;
    CNfObjectServer* tree_ = nullptr;
    CGuiRelay relay_;
};

// Takes the files that arrive under one name. It provides none.
class CGuiFileWatch final : public CNfFileTransfer_Client {
public:
    using Handler = std::function<void(const std::string& name, CNfFileTransferJob& job)>;

    CGuiFileWatch(std::string name, Handler handler) : name_(std::move(name)), handler_(std::move(handler)) {}
    ~CGuiFileWatch() override { Stop(); }

    [[nodiscard]] bool Watch(CNfFileTransfer& service);  // false when the name is taken
    void Stop();

    void GetClientName(std::string& name) override { name = name_; }
    void DeliverFile(const std::string& name, CNfFileTransferJob& job) override;

private:
    const std::string name_;
    const Handler handler_;
    CNfFileTransfer* service_ = nullptr;
    CGuiRelay relay_;
};

}  // namespace nfgui
