#pragma once

#include <atomic>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "newframeworklib/params/NfParameterCallback.h"
#include "nfcommonlib/text/StringAbbr.h"

// What the last Copy of one kind took: value texts in the order of the parameters.
class CNfParameterCopyPaste {
public:
    void SetTexts(std::vector<std::string> texts);
    std::vector<std::string> GetTexts() const;

private:
    mutable std::mutex lock_;
    std::vector<std::string> texts_;
};

// Copies the values of one group of parameters to another group like it. Each group is a pass: the n-th parameters of
// all passes correspond.
class CNfParameterCopyPasteMgr : public CNfParameterCallback {
public:
    CNfParameterCopyPasteMgr(const CStringAbbr& title, const char* key,
                             std::shared_ptr<CNfParameterCopyPaste> clipboard);

    void BeginGroup(int first);  // 1 opens pass 0, 0 the next one
    void AddParameter(CNfParameter* parameter);
    // Commands of the open pass, for the caller to add to the builder.
    std::unique_ptr<CNfParameter> CreateCopyButton();
    std::unique_ptr<CNfParameter> CreatePasteButton();
    void Stop() { stopped_ = true; }

    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return "CNfParameterCopyPasteMgr"; }

private:
    std::unique_ptr<CNfParameter> CreateButton(bool paste);
    void Copy(int pass);
    void Paste(int pass);

    const CStringAbbr title_;
    const std::string key_;
    const std::shared_ptr<CNfParameterCopyPaste> clipboard_;  // one per key, shared by the cores of the tree
    std::vector<std::vector<CNfParameter*>> passes_;
    std::atomic<bool> stopped_{false};
};
