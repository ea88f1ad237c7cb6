#pragma once

#include <functional>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "corvexlib/processor/GlisseoNfCallback.h"
#include "corvexlib/processor/GlisseoNfInit.h"
#include "newframeworklib/tree/NfBoundRecord.h"

class CNfParameterCopyPasteMgr;
class CNfParameterList;

// The value curves of the core's controls, by what positions 0 to 100 show.
namespace CoreCurve {
enum : int {
    PlusMinus12Db = 1,
    MinusPlus12Db = 2,
    PlusMinus6Db = 3,
    UpTo24Db = 5,
    UpTo36Db = 6,
    From18DbBelow = 14,
    Negated = 16,
    From36DbBelow = 25,
    From24DbBelow = 27,
    UpTo48Db = 31,
    PlusMinus18Db = 37,
    Octaves = 42,
    Hertz = 45,
    From18DbAbove = 50,
    From6DbBelow = 52,
    Tenths = 64,
    Milliseconds = 65,
    WidthPercent = 66,
    Ratio = NfCurve::RatioText,
};
}

template <auto... Members>
inline constexpr NfFieldRef CoreSetting = NfField<&GlisseoControls::settings, Members...>;
template <auto Member>
inline constexpr NfFieldRef CoreMode = NfField<&GlisseoControls::mode, Member>;

inline constexpr CNfFlagSet kRowStart = NfFlag::BreakBefore, kRowEnd = NfFlag::BreakAfter, kBreak = NfFlag::GroupBreak;
inline constexpr CNfFlagSet kChoiceDisplay = NfFlag::Display13 | NfFlag::Display23 | NfFlag::Display28;

// Moves other parameters by as many steps as it is moved; negative steps turn its range round. The members are keys
// with blanks between them: one without an index stands for all bands, one with a minus moves the other way, and one
// that the product doesn't have is left out.
constexpr NfRow Coupler(const char* key, const char* title, const char* members, CNfFlagSet flags = {},
                        int steps = 50) {
    return {.key = key,
            .title = title,
            .control = nfcoupler,
            .max = steps,
            .curve = steps < 0 ? CoreCurve::Negated : 0,
            .text = members,
            .set = flags,
            .helpId = "gl_coupler"};
}

// Declares the core's parameters from tables, with what they all have in common. It differs from CNfTableDeclarer:
// - A repeated row is one for each band. It is grey while its band is not in use, its breaks go before the first
//   band and after the last.
// - Grey conditions and couplers may name parameters that come later, or never.
// - The help id is "gl_" and the key without its index, unless the row or the page gives one.
class CCoreDeclarer {
public:
    using CallHook = std::function<void(CGlisseoNfCallback::TreeHook)>;

    // What applies to the parameters that follow, until the next page.
    struct Scope {
        bool advanced = false;  // only for the Expert level
        std::vector<NfGrayRow> gray;
        std::vector<CNfParameterCopyPasteMgr*> clipboards;
        const char* helpId = nullptr;
        int firstBand = 0;
        NfGrayRow firstBandGray;
        // For the rows of a wideband compressor, whose fields are those of its own record.
        WidebandCompSettings* stage = nullptr;
        std::string keyPrefix, idPrefix;
    };

    // Parameters with a short id are added to the adjustable ones.
    CCoreDeclarer(const GlisseoNfInit& init, CNfBoundRecord<GlisseoControls>& controls, CNfParameterList& adjustable,
                  CallHook callHook);

    void Page(const char* key, const char* titles);
    void Section(const char* key, const char* titles);

    void Declare(std::span<const NfRow> rows);
    void Declare(const NfRow& row);
    CNfParameter& DeclareItem(const NfRow& row, int index);
    void DeclareCopyPaste(CNfParameterCopyPasteMgr& clipboard);
    // Shows the parameter of this key once more. One that has not been declared yet is given as its row.
    void DeclareLink(const char* key);
    void DeclareBandLinks(const NfRow& masters);
    void Hook(CGlisseoNfCallback::TreeHook hook) const { callHook_(hook); }

    void Finish();  // when all have been declared

    const GlisseoNfInit& init;
    CNfBuilder& tree;
    Scope scope;

private:
    struct PendingGray {
        CNfParameter* parameter;
        int op;
        std::string source;
        int value;
    };
    struct PendingMembers {
        CNfParameter* coupler;
        std::string keys;
    };

    std::unique_ptr<CNfParameter> Make(const NfRow& row, int index);
    CNfParameter& Add(std::unique_ptr<CNfParameter> parameter);
    void AddGray(CNfParameter& parameter, const NfGrayRow& gray, int index);
    void AddMembers(CNfParameter& coupler, std::string key) const;

    CNfBoundRecord<GlisseoControls>& controls_;
    CNfParameterList& adjustable_;
    const CallHook callHook_;
    std::vector<std::unique_ptr<CNfParameter>> madeEarly_;  // masters whose links came first
    std::vector<PendingGray> grays_;
    std::vector<PendingMembers> members_;
};
