#include "newframeworklib/tree/NfParameterTable.h"

#include "newframeworklib/NfLog.h"
#include "newframeworklib/tree/NfBuilder.h"

std::unique_ptr<CNfParameter> NfMakeParameter(const NfRow& row, CNfParameterCallback* owner, int i) {
    auto parameter = CNfParameter::Create(owner);
    parameter->key = NfNumbered(row.key, i);
    parameter->shortId = NfNumbered(row.shortId, i);
    parameter->title = MakeTitle(NfNumbered(row.title, i).c_str());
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

void CNfTableDeclarer::DeclareParameter(const NfRow& row, int i, bool isItem) {
    std::unique_ptr<CNfParameter> parameter = NfMakeParameter(row, owner_, i);
    if (isItem) parameter->callbackIndex = i;
    if (row.repeat && repeat_ > 1 && row.field.find && row.field.count == 0) {
        NfLog(kLogError, "Parameter \"%s\" has one variable for all items", row.key);
    } else if (void* const variable = record_.Find(row.field, i, row.key)) {
        parameter->BindAs(row.field.dataType, variable, row.field.length);
    }
    for (const NfGrayRow& gray : {row.gray.first, row.gray.second, row.gray.third}) {
        if (!gray.source) continue;
        const std::string source = NfNumbered(gray.source, i);
        CNfParameter* const found = builder_.FindParameterInCurrentCore(source.c_str());
        if (!found)
            NfLog(kLogError, "Parameter \"%s\" is to be grey by \"%s\", which is not there", row.key, gray.source);
        parameter->AddAutoGrayCondition(gray.op, found, gray.value);
    }
    if (finish_) finish_(*parameter, row, i);
    builder_.AddParameter(std::move(parameter));
}
