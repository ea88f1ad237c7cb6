#include "newframeworklib/tree/NfParameterTable.h"

#include "newframeworklib/NfLog.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace {

std::string Numbered(const char* text, int i) {
    std::string out = text;
    SearchReplace(out, "{i}", std::to_string(i));
    SearchReplace(out, "{n}", std::to_string(i + 1));
    return out;
}

}  // namespace

std::unique_ptr<CNfParameter> NfMakeParameter(const NfRow& row, CNfParameterCallback* owner, int i) {
    auto parameter = CNfParameter::Create(owner);
    parameter->key = Numbered(row.key, i);
    parameter->shortId = Numbered(row.shortId, i);
    parameter->title = MakeTitle(Numbered(row.title, i).c_str());
    parameter->controlType = row.control;
    if (row.type != 0) parameter->dataType = row.type;
    parameter->minValue = row.min;
    parameter->maxValue = row.max;
    parameter->curve = row.curve;
    parameter->scale = row.scale;
    parameter->helpId = row.helpId;
    parameter->callbackId = row.id;
    parameter->editStyle = row.editStyle;
    parameter->isValidText = row.isValidText;
    parameter->maxTextLength = row.maxText;
    if (row.atValue.titles) parameter->AddValueTitle(row.atValue.value, MakeTitle(row.atValue.titles));
    parameter->Set(row.set);
    parameter->Set(row.clear, false);
    for (const NfChoiceRow& choice : row.choices) {
        parameter->AddMultistringItem(MakeTitle(choice.titles), choice.value, choice.identifier);
    }
    parameter->SetQuiet(row.value);
    if (parameter->HoldsText()) parameter->SetQuiet(std::string(row.text));
    return parameter;
}

void CNfTableDeclarer::Declare(std::span<const NfRow> rows) {
    for (const NfRow& row : rows) {
        switch (row.kind) {
            case NfRow::Kind::Group:
                builder_.SetGroupTitle(MakeTitle(row.title), row.key);
                break;
            case NfRow::Kind::Section:
                builder_.SetSectionTitle(MakeTitle(row.title), row.key);
                break;
            case NfRow::Kind::Parameter:
                for (int i = 0; i < (row.repeat ? repeat_ : 1); ++i) DeclareParameter(row, i, row.repeat);
                break;
        }
    }
}

void CNfTableDeclarer::DeclareItem(std::span<const NfRow> rows, int i) {
    for (const NfRow& row : rows) DeclareParameter(row, i, true);
}

void* CNfTableDeclarer::FindVariable(const NfRow& row, int i) const {
    if (!row.field.find) return nullptr;
    const char* fault = nullptr;
    if (row.field.recordType != recordType_) {
        fault = "names a field of another record";
    } else if (row.field.count > 0 && i >= row.field.count) {
        fault = "has fewer variables than items";
    } else if (row.field.count == 0 && row.repeat && repeat_ > 1) {
        fault = "has one variable for all items";
    }
    if (!fault) return row.field.find(record_, i);
    NfLog(kLogError, "Parameter \"%s\" (%i) %s", row.key, i, fault);
    return nullptr;
}

void CNfTableDeclarer::DeclareParameter(const NfRow& row, int i, bool isItem) {
    std::unique_ptr<CNfParameter> parameter = NfMakeParameter(row, owner_, i);
    if (isItem) parameter->callbackIndex = i;
    if (void* const variable = FindVariable(row, i)) {
        parameter->BindAs(row.field.dataType, variable, row.field.length);
    }
    for (const NfGrayRow& gray : {row.gray.first, row.gray.second, row.gray.third}) {
        if (!gray.source) continue;
        const std::string source = Numbered(gray.source, i);
        CNfParameter* const found = builder_.FindParameterInCurrentCore(source.c_str());
        if (!found)
            NfLog(kLogError, "Parameter \"%s\" is to be grey by \"%s\", which is not there", row.key, gray.source);
        parameter->AddAutoGrayCondition(gray.op, found, gray.value);
    }
    if (finish_) finish_(*parameter, row, i);
    builder_.AddParameter(std::move(parameter));
}
