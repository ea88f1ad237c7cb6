#include "nfprocbase/life/NfProcBaseIpc.h"

#include <algorithm>
#include <atomic>
#include <utility>

namespace {

using Block = NfProcBaseIpcBlock;

std::unique_ptr<CNfProcBaseIpcView> Attach(const std::string& uniqueName, SharedKind kind) {
    const std::string name = "NfProcBase_" + uniqueName + "_IPC";
    auto memory = std::make_unique<CSharedMemory>(Block::kSize, kind, name.c_str());
    if (!memory->IsValid()) return nullptr;
    return std::make_unique<CNfProcBaseIpcView>(std::move(memory));
}

}  // namespace

CNfProcBaseIpcView::CNfProcBaseIpcView(std::unique_ptr<CSharedMemory> memory)
    : memory_(std::move(memory)), data_(memory_->Lock()) {
    memory_->Unlock();
}

uint8_t CNfProcBaseIpcView::GetByte(int offset) const {
    return std::atomic_ref<uint8_t>(data_[offset]);
}

void CNfProcBaseIpcView::SetByte(int offset, uint8_t value) {
    std::atomic_ref<uint8_t>(data_[offset]).store(value);
}

uint32_t CNfProcBaseIpcView::GetHaltWhilePID() const {
    void* const word = data_ + Block::kHaltWhilePID;
    return std::atomic_ref<uint32_t>(*static_cast<uint32_t*>(word));
}

std::string CNfProcBaseIpcView::GetText(int offset, int bytes) const {
    const uint8_t* const begin = data_ + offset;
    return {begin, std::find(begin, begin + bytes, uint8_t{0})};
}

void CNfProcBaseIpcView::SetText(int offset, int bytes, const std::string& text) {
    uint8_t* const begin = data_ + offset;
    const auto length = std::min<std::ptrdiff_t>(std::ssize(text), bytes - 1);
    std::fill(std::copy(text.begin(), text.begin() + length, begin), begin + bytes, uint8_t{0});
}

std::unique_ptr<CNfProcBaseIpcView> CreateNfProcBaseIpc(const NfProcBaseIpcInfo& info) {
    auto view = Attach(info.uniqueName, SharedKind::Create);
    if (!view) return nullptr;
    // A visitor of an engine that has just ended may still keep the old block alive.
    view->SetText(0, Block::kSize, "");
    view->SetText(Block::kVersion, Block::kVersionBytes, info.version);
    view->SetText(Block::kProgramPath, Block::kProgramPathBytes, info.programPath);
    view->SetText(Block::kCommandLine, Block::kCommandLineBytes, info.commandLine);
    view->SetByte(Block::kIsService, info.isService);
    view->SetByte(Block::kIsCommandLineTest, info.isCommandLineTest);
    return view;
}

std::unique_ptr<CNfProcBaseIpcView> OpenNfProcBaseIpc(const std::string& uniqueName, const std::string& version) {
    auto view = Attach(uniqueName, SharedKind::Open);
    const std::string ownVersion = version.substr(0, Block::kVersionBytes - 1);
    if (!view || view->GetText(Block::kVersion, Block::kVersionBytes) != ownVersion) return nullptr;
    return view;
}
