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

void CNfTableDeclarer::DeclareParameter(const NfRow& row, int i, bool isItem) {
    auto parameter = std::make_unique<CNfParameter>(owner_);
    parameter->key = Numbered(row.key, i);
    parameter->shortId = Numbered(row.shortId, i);
    parameter->title = MakeTitle(Numbered(row.title, i).c_str());
    parameter->controlType = row.control;
    parameter->minValue = row.min;
    parameter->maxValue = row.max;
    parameter->curve = row.curve;
    parameter->scale = row.scale;
    parameter->helpId = row.helpId;
    parameter->callbackId = row.id;
    if (isItem) parameter->callbackIndex = i;
    parameter->editStyle = row.editStyle;
    parameter->maxTextLength = row.maxText;
    if (row.atValue.titles) parameter->AddValueTitle(row.atValue.value, MakeTitle(row.atValue.titles));
    parameter->Set(row.set);
    parameter->Set(row.clear, false);
    for (const NfChoiceRow& choice : row.choices) {
        parameter->AddMultistringItem(MakeTitle(choice.titles), choice.value, choice.identifier);
    }
    if (row.type != 0) parameter->dataType = row.type;
    if (row.field.find && row.field.recordType == recordType_) {
        parameter->BindAs(row.field.dataType, row.field.find(record_, i), row.field.length);
    } else {
        if (row.field.find) NfLog(kLogError, "Parameter \"%s\" names a field of another record", row.key);
        parameter->SetQuiet(row.value);
        if (parameter->HoldsText()) parameter->SetQuiet(std::string(row.text));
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
    if (builder_.AddParameter(parameter.get())) (void)parameter.release();
}
