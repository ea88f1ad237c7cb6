#pragma once

#include <span>
#include <string>
#include <vector>

#include "aoip/texts/StatusText.h"
#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/tree/NfParameterTable.h"

namespace aoip {

// Declares the parameters of one channel. The key of a row is what follows the channel's key.
class CChannelPage {
public:
    CChannelPage(CNfBuilder& tree, CNfParameterCallback* owner, std::string key,
                 const CNfParameterAutoGrayList* gray = nullptr)
        : tree_(tree), owner_(owner), key_(std::move(key)), gray_(gray) {}

    std::unique_ptr<CNfParameter> Make(const NfRow& row, int i = 0) const;
    CNfParameter* Add(std::unique_ptr<CNfParameter> parameter) const;  // controls get the channel's grey conditions
    CNfParameter* Add(const NfRow& row, int i = 0) const { return Add(Make(row, i)); }

    CNfBuilder& GetTree() const { return tree_; }
    const std::string& GetKey() const { return key_; }

private:
    CNfBuilder& tree_;
    CNfParameterCallback* const owner_;
    const std::string key_;
    const CNfParameterAutoGrayList* const gray_;
};

inline constexpr CNfFlagSet kNotKept = NfFlag::NoSave | NfFlag::NoLoad | NfFlag::xPreset;

constexpr NfRow LabelRow(const char* key, const char* helpId, const char* title = "") {
    NfRow row = NfLabel(key, title);
    row.helpId = helpId;
    return row;
}

constexpr NfRow CommandRow(const char* key, const char* title, int id, const char* helpId = "") {
    return {.key = key,
            .title = title,
            .control = nfcommand,
            .type = nfnodata,
            .set = kNotKept,
            .helpId = helpId,
            .id = id};
}

constexpr NfRow TextRow(const char* key, const char* title, int length, const char* helpId) {
    return {.key = key, .title = title, .control = nfedit, .type = nfstring, .helpId = helpId, .maxText = length};
}

// A hidden value for monitoring systems; with a maximum of 0 it holds a text.
constexpr NfRow AlarmValueRow(const char* key, const char* title, int max) {
    return {.key = key,
            .title = title,
            .control = nfalarm,
            .type = max == 0 ? nfstring : nfint,
            .max = max,
            .set = kNotKept,
            .clear = NfFlag::Visible};
}

void Show(CNfParameter& label, StatusText status);
void Show(std::span<CNfParameter* const> labels, const std::vector<StatusText>& lines);  // and empties the others

}  // namespace aoip
