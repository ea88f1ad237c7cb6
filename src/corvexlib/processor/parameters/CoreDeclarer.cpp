#include "corvexlib/processor/parameters/CoreDeclarer.h"

#include <algorithm>
#include <sstream>
#include <utility>

#include "newframeworklib/groups/NfCopyPaste.h"
#include "newframeworklib/groups/NfParameterList.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace {

// The adjustment levels at which a parameter is not shown.
constexpr uint32_t kNotBasic = 1, kNotIntermediate = 2;

std::string WithIndex(std::string text, int index) {
    SearchReplace(text, "{i}", std::to_string(index));
    return text;
}

}  // namespace

CCoreDeclarer::CCoreDeclarer(const GlisseoNfInit& productInit, CNfBoundRecord<GlisseoControls>& controls,
                             CNfParameterList& adjustable, CallHook callHook)
    : init(productInit),
      tree(*productInit.builder),
      controls_(controls),
      adjustable_(adjustable),
      callHook_(std::move(callHook)) {}

void CCoreDeclarer::Page(const char* key, const char* titles) {
    scope = {};
    tree.SetGroupTitle(MakeTitle(titles), key);
}

void CCoreDeclarer::Section(const char* key, const char* titles) {
    tree.SetSectionTitle(MakeTitle(titles), key);
}

void CCoreDeclarer::Declare(std::span<const NfRow> rows) {
    for (const NfRow& row : rows) Declare(row);
}

void CCoreDeclarer::Declare(const NfRow& row) {
    if (row.kind == NfRow::Kind::Section) return Section(row.key, row.title);
    if (!row.repeat) return static_cast<void>(DeclareItem(row, 0));
    for (int band = scope.firstBand; band < init.maxBands; ++band) {
        CNfParameter& parameter = DeclareItem(row, band);
        if (band != scope.firstBand) parameter.Set(kRowStart | kBreak, false);
        if (band != init.maxBands - 1) parameter.Set(kRowEnd, false);
        if (band == scope.firstBand) AddGray(parameter, scope.firstBandGray, band);
        if (band >= kFewestBands) AddGray(parameter, {NfGray::Less, "num_bands", band + 1}, band);
    }
}

CNfParameter& CCoreDeclarer::DeclareItem(const NfRow& row, int index) {
    const std::string key = WithIndex(row.key, index);
    const auto early = std::ranges::find_if(madeEarly_, [&](const auto& made) { return made && made->key == key; });
    CNfParameter& parameter = Add(early != madeEarly_.end() ? std::move(*early) : Make(row, index));

    if (!parameter.shortId.empty()) adjustable_.Add(&parameter);
    if (row.control == nfcoupler) members_.push_back({&parameter, WithIndex(row.text, index)});
    for (CNfParameterCopyPasteMgr* clipboard : scope.clipboards) clipboard->AddParameter(&parameter);
    for (const NfGrayRow& gray : scope.gray) AddGray(parameter, gray, index);
    for (const NfGrayRow& gray : {row.gray.first, row.gray.second, row.gray.third}) AddGray(parameter, gray, index);
    return parameter;
}

void CCoreDeclarer::AddGray(CNfParameter& parameter, const NfGrayRow& gray, int index) {
    if (gray.source)
        grays_.push_back({&parameter, gray.op, scope.keyPrefix + WithIndex(gray.source, index), gray.value});
}

std::unique_ptr<CNfParameter> CCoreDeclarer::Make(const NfRow& row, int index) {
    std::unique_ptr<CNfParameter> parameter = NfMakeParameter(row, &controls_, index);
    if (row.control == nfcoupler) parameter->InitAsCoupler(row.max);
    if (row.field.find) {
        const bool isOfStage = row.field.recordType == &NfTable::kRecordType<WidebandCompSettings>;
        void* const record = isOfStage ? static_cast<void*>(scope.stage) : &controls_.GetFields();
        parameter->BindAs(row.field.dataType, row.field.find(record, index));
    }
    if (scope.helpId) parameter->helpId = scope.helpId;
    if (parameter->helpId.empty())
        parameter->helpId = (scope.stage ? "gl_wb_" : "gl_") + parameter->key.substr(0, parameter->key.find('['));
    parameter->key.insert(0, scope.keyPrefix);
    if (!parameter->shortId.empty()) parameter->shortId.insert(0, scope.idPrefix);
    return parameter;
}

CNfParameter& CCoreDeclarer::Add(std::unique_ptr<CNfParameter> parameter) {
    if (init.adjustmentLevels) tree.SetFlagWord(kNotBasic | (scope.advanced ? kNotIntermediate : 0));
    if (init.adjustmentLevels && init.basicOnly) {
        parameter->Set(NfFlag::Visible, false);
        parameter->Set(NfFlag::WebHidden);
    }
    parameter->grayList.AppendConditionsFrom(init.commonGrayConditions);
    return *tree.AddParameter(std::move(parameter));
}

void CCoreDeclarer::DeclareCopyPaste(CNfParameterCopyPasteMgr& clipboard) {
    for (const bool isCopy : {true, false}) {
        std::unique_ptr<CNfParameter> button = isCopy ? clipboard.CreateCopyButton() : clipboard.CreatePasteButton();
        button->Set(isCopy ? kRowStart : kRowEnd);
        button->helpId = "gl_copy_paste";
        Add(std::move(button));
    }
}

void CCoreDeclarer::DeclareLink(const char* key) {
    Add(CNfParameter::ConstructLinked(&controls_, tree.FindParameterInCurrentCore(key)));
}

void CCoreDeclarer::DeclareBandLinks(const NfRow& masters) {
    for (int band = 0; band < init.maxBands; ++band) {
        madeEarly_.push_back(Make(masters, band));
        Add(CNfParameter::ConstructLinked(&controls_, madeEarly_.back().get()));
    }
}

void CCoreDeclarer::Finish() {
    for (const PendingGray& gray : grays_)
        gray.parameter->AddAutoGrayCondition(gray.op, tree.FindParameterInCurrentCore(gray.source.c_str()), gray.value);
    for (const PendingMembers& pending : members_) {
        std::istringstream keys(pending.keys);
        for (std::string key; keys >> key;) AddMembers(*pending.coupler, key);
    }
}

void CCoreDeclarer::AddMembers(CNfParameter& coupler, std::string key) const {
    const bool against = key.starts_with('-');
    if (against) key.erase(0, 1);
    const auto add = [&](const std::string& member) {
        CNfParameter* const found = tree.FindParameterInCurrentCore(member.c_str());
        against ? coupler.AddSecondGroupedParameter(found) : coupler.AddGroupedParameter(found);
    };
    add(key);
    for (int band = 0; band < init.maxBands; ++band) add(key + "[" + std::to_string(band) + "]");
}
