#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "newframeworklib/params/NfParameterCallback.h"
#include "newframeworklib/params/NfParameterFields.h"
#include "newframeworklib/texts/NfValueCurves.h"

class CNfObjectMgr;
class CNfParameterTree;

// Flags of the set operations.
enum : int {
    NF_CLIENT = 1,    // made by an operator or a remote client: ClientChanged, sets the modified mark
    NF_KEEP_OLD = 2,  // the stored value becomes the value before this call
    NF_SET_MODIFIED = 4,
    NF_CLEAR_MODIFIED = 8,
    NF_FORCE = 0x10,                  // notify also when nothing changed
    NF_UNATTENDED = 0x20 | NF_CLIENT  // made by a daypart, contact, script or web address
};

// The value side of a parameter, for code that cares for nothing else.
class CNfParameterValue {
public:
    virtual ~CNfParameterValue() = default;

    virtual int32_t GetValue() const = 0;
    virtual std::string GetValueText() const = 0;
    virtual int32_t GetStoredValue() const = 0;
    virtual std::string GetStoredValueText() const = 0;
    virtual bool SetRaw(int32_t raw, int flags = 0) = 0;
    virtual bool SetText(const std::string& text, int flags = 0) = 0;
    virtual bool IsModified() const = 0;
    virtual std::string GetGrayExplanation() const = 0;
    virtual void SetModified(CNfParameterCallback* sender, bool on) = 0;
    // After every change that the parameter did not make itself.
    virtual void OnValueChanged() {}
};

// One value of the system with all that is known about it: what the engine obeys, what files keep, what every screen,
// web page and remote client shows and changes.
//
// Declare it by filling in the fields, then hand it to a CNfBuilder (or call Finalize, outside a tree). From then on
// any thread but an audio thread may read, set and watch it. A change tells the owner, then the watchers in order, then
// the clients of the tree; who made the change is left out. No lock is held meanwhile.
//
//     auto p = CNfParameter::Create(this);
//     p->key = "wb1.atk";
//     p->title = MakeTitle("Attack: %.0f|Atk: %.0f");
//     p->Bind(&settings.wb1Attack);
//     builder->AddParameter(std::move(p));
//
// Sets of parameters are better written as a table: NfParameterTable.h.
class CNfParameter : public CNfParameterValue,
                     public CNfParameterCallbackList,
                     public CNfParameterCallback,
                     public CNfParameterPlace,
                     public CNfParameterTraits {
public:
    explicit CNfParameter(CNfParameterCallback* owner);
    // Unlike std::make_unique, this also takes an owner that derives from its callback privately.
    static std::unique_ptr<CNfParameter> Create(CNfParameterCallback* owner) {
        return std::make_unique<CNfParameter>(owner);
    }
    // All fields, choices, conditions and the value; no owner, watchers, bound variable, link or place in the tree.
    CNfParameter(const CNfParameter& other);
    CNfParameter& operator=(const CNfParameter&) = delete;
    ~CNfParameter() override;

    // A second appearance of a parameter, in another group. The caller owns it until the builder takes it.
    static std::unique_ptr<CNfParameter> ConstructLinked(CNfParameterCallback* owner, CNfParameter* master,
                                                         const char* suffix = "");

    // --- Declaring -------------------------------------------------------------------------------------------------
    void InitAsLabel(const char* labelKey);
    void InitAsReadOnlyInt(const char* valueKey);  // hidden until Visible is set
    void InitAsAlarm(const char* alarmKey);
    void InitAsCoupler(int steps);  // -steps..steps; a negative number turns the range round

    // The value lies in the owner's variable from now on, and has its type. The variable must outlive the parameter's
    // use. The owner may read and write a number there at any time; a text it reads with GetValueText.
    void Bind(bool* variable) { BindAs(nfu8, variable); }
    void Bind(int8_t* variable) { BindAs(nfi8, variable); }
    void Bind(uint8_t* variable) { BindAs(nfu8, variable); }
    void Bind(int16_t* variable) { BindAs(nfi16, variable); }
    void Bind(uint16_t* variable) { BindAs(nfu16, variable); }
    void Bind(int32_t* variable) { BindAs(nfint, variable); }
    void Bind(float* variable) { BindAs(nffloat, variable); }  // holds x, not the raw value
    void Bind(std::string* variable) { BindAs(nfstring, variable); }
    void Bind(char* variable, int length) { BindAs(nfasciiz, variable, length); }
    void BindAs(int type, void* variable, int length = 0);
    bool IsBound() const { return bound_ != nullptr; }

    void SetRange(double min, double max, double initial);  // in display units; type, scale and curve first
    void SetQuiet(int32_t raw);                             // initial value: neither clamped nor notified
    void SetQuiet(const std::string& text);
    void CopyValueFrom(const CNfParameter& other);
    void Finalize();  // the builder calls it; again after fields were changed

    bool Has(NfFlag flag) const;
    void Set(NfFlag flag, bool on = true);
    void Set(CNfFlagSet set, bool on = true);

    // --- Value -----------------------------------------------------------------------------------------------------
    // A number is held as an integer, its raw value. What changes it answers whether it did.
    bool SetValue(CNfParameterCallback* sender, int32_t raw, int setFlags = 0);
    bool SetValueFloat(CNfParameterCallback* sender, double x, int setFlags = 0);
    // A choice by identifier, number or title; "On", "Off"; a plain number, as GetValueText has it; a value as it is
    // shown, with its unit; a text.
    bool SetValueText(CNfParameterCallback* sender, const std::string& text, int setFlags = 0);
    bool SetRaw(int32_t raw, int setFlags = 0) override { return SetValue(nullptr, raw, setFlags); }
    bool SetText(const std::string& text, int setFlags = 0) override { return SetValueText(nullptr, text, setFlags); }
    // The value as a file has it; a missing or unreadable text sets the default.
    void SetFromFile(CNfParameterCallback* sender, const std::optional<std::string>& text, int setFlags = 0);
    // Whether SetValueText finds a value in it; a text that means nothing changes nothing.
    bool Understands(const std::string& text) const;
    // Stricter, for what an operator or a script types: the whole text is a value that this parameter can have. Only a
    // slider takes a number beyond its range, as the end of that range.
    bool Accepts(const std::string& text) const;
    std::optional<int32_t> RawFromTypedText(const std::string& text) const;  // of one that holds a number

    int32_t GetValue() const override;
    double GetFloatValue() const;               // x = raw / scale + offset
    double GetDisplayValue() const;             // x on the value curve
    std::string GetValueText() const override;  // for files, scripts and transfers; reads back with SetValueText
    int GetSize() const;                        // bytes of the data type
    bool HoldsText() const { return dataType == nfstring || dataType == nfasciiz; }
    bool HoldsNumber() const { return dataType >= nfi8 && dataType <= nffloat; }

    // The stored value is the one in the backup preset, to which an operator can return. Setting it notifies nobody.
    int32_t GetStoredValue() const override;
    std::string GetStoredValueText() const override;
    void SetStoredValue(int32_t raw);
    void SetStoredText(const std::string& text);
    bool IsPresetParameter() const;  // presets hold it
    bool KeepsBackup() const;
    bool CopyToStored();  // stores the value in use; true when that was a change

    bool IsModified() const override;
    void SetModified(CNfParameterCallback* sender, bool on) override;

    void TriggerCommand(CNfParameterCallback* sender, const char* text = nullptr);

    // What others may see of it: a protected value reads as the minimum and an empty text. Level 0 is the
    // administrator.
    int32_t GetPublishedValue(int level) const;
    int32_t GetPublishedStored(int level) const;
    std::string GetPublishedText(int level) const;
    std::string GetPublishedStoredText(int level) const;

    // --- Texts -----------------------------------------------------------------------------------------------------
    void SetTitle(CNfParameterCallback* sender, const CStringAbbr& newTitle,
                  int setFlags = 0);  // the first of the pair
    void SetTitle(CNfParameterCallback* sender, const CNfTitle& newTitle, int setFlags = 0);
    CNfTitle GetTitle() const;
    void GetTitleWithValue(CStringAbbr& out, int option = 0) const;  // option 0: current value, 1: stored value
    void GetTitleWithoutValue(CStringAbbr& out) const;
    CStringAbbr GetDisplayText(int option = 0) const;  // the value as the display shows it, with its unit
    std::string GetOptionText() const;
    std::string GetGrayExplanation() const override;
    std::string GetPath() const;        // "/i0/c1/key"
    std::string GetLookupName() const;  // "/instance/core/key" with names; before finalisation the key
    const char* GetControlTypeName() const;
    const char* GetDataTypeName() const;

    // --- Choices ---------------------------------------------------------------------------------------------------
    void AddMultistringItem(const CNfParameterMultistringItem& item);
    void AddMultistringItem(const CStringAbbr& titles, int value, const char* identifier = "");
    void AddValueTitle(int value, const CStringAbbr& valueTitle);
    int GetMultistringItemCount() const;
    CNfMultistringItemPtr GetMultistringItem(int i) const;    // null out of range
    CNfMultistringItemPtr GetCurrentMultistringItem() const;  // null when no item has the current value
    int FindMultistringIndex(int value) const;                // -1 when there is none
    // A copy of choice i as it is shown; cleared when there is none. Returns out.
    CNfParameterMultistringItem& GetMultiString(int i, CNfParameterMultistringItem& out, int option = 0) const;
    CNfMultistringList GetMultistringList() const;
    void SetMultistringList(CNfMultistringList list);  // shared by several parameters; notifies nobody
    // Replaces the list (null: keeps it) and tells everyone. The selection stays, by identifier where that is the key.
    void UpdateMultiStringListTo(const std::vector<CNfParameterMultistringItem>* items, CNfParameterCallback* sender);
    void RefreshAfterListChange(CNfParameterCallback* sender);

    // --- Grey, protection, colour ----------------------------------------------------------------------------------
    void AddAutoGrayCondition(int op, CNfParameter* source, int value);
    void SetForcedGray(bool on);  // clients: the engine does not answer, so the value may be old
    bool IsGrayed() const;
    bool IsProtected() const;
    void SetProtected(bool on, CNfParameterCallback* sender = nullptr);
    bool IsEditable() const;
    void SetRestricted(bool on) { restricted_ = on; }  // clients: the connection's level may not change it
    bool IsAlarmActive() const;
    uint32_t GetColour() const;
    void SetColour(CNfParameterCallback* sender, uint32_t newColour);
    [[nodiscard]] bool SetAuxBytes(CNfParameterCallback* sender, const void* bytes, int count);  // at most 8
    std::vector<uint8_t> GetAuxBytes() const;

    bool MatchesLevelMask(uint32_t mask) const { return (accessBits & ~mask) == 0; }
    bool MayChange(int level) const;
    bool ShownAtLevel(int level) const { return level < 0 || level > 31 || (exclusionBits >> level & 1) == 0; }

    // --- Relations -------------------------------------------------------------------------------------------------
    void AddGroupedParameter(CNfParameter* member);
    void AddSecondGroupedParameter(CNfParameter* member);
    CNfParameter* GetLinkMaster() const { return linkMaster_; }  // null when this is no link
    const CNfParameter* GetTopMaster() const;                    // itself when this is no link
    CNfParameter* GetTopMaster();
    CNfParameterCallback* GetOwner() const { return owner_; }
    CNfParameterTree* GetTree() const { return tree_; }

    // CNfParameterCallback: a link hears its master.
    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return "CNfParameter"; }

    // --- Idle: no program switches these on ---
    void RemoveAllMultistringItems();

private:
    friend class CNfParameterReader;  // sets a parameter up from its serialised form
    friend class CNfObjectServer;     // gives it its place in a tree and sets it without notices while loading
    friend class CNfBuilder;
    friend class CNfProxyParameter;

    void Notify(CNfParameterCallback* sender, int kind, void* data = nullptr);
    void OnClientCountChanged() override;
    bool IsMirrored() const;  // a client's copy
    bool IsRefused(int setFlags) const;

    // The steps that every change of a value takes; store does the change itself.
    struct Change {
        bool changes;      // the value will differ
        bool movesStored;  // the stored value will differ, by NF_KEEP_OLD
    };
    template <class Store>
    bool Apply(CNfParameterCallback* sender, int setFlags, Change change, Store&& store);
    void TellChanged(CNfParameterCallback* sender, int kind, bool isUnattended = false);
    bool ApplyMark(int setFlags, bool byDefault);
    bool ChangeText(CNfParameterCallback* sender, const std::string& text, int setFlags);  // of one that holds a text
    // Remembers a choice that the list does not have yet; it is taken when it comes.
    bool AwaitChoice(CNfParameterCallback* sender, const std::string& identifier, int setFlags);

    // What a text means for a number or choice; none when it means nothing.
    std::optional<int32_t> RawFromText(const std::string& text) const;
    std::optional<int32_t> RawFromNumber(const std::string& text) const;
    std::optional<int32_t> RawFromShownText(const std::string& text) const;
    std::optional<int32_t> RawFromSavedText(const std::string& text) const;
    std::optional<int32_t> ChoiceFromText(const std::string& text, bool isWhole) const;
    std::string FormatRaw(int32_t raw) const;

    // How the tree loads its settings, one step for all parameters after the other.
    void SetQuietFromFile(const std::string& text);
    void SettleLoadedValue();  // the value in use is the stored one, and nothing is modified
    template <class Note>
    void TellLoaded(Note&& note) {
        note(owner_);
        Notify(nullptr, NfKind::Loaded);
        listeners_.ForEach(note);
    }

    double FloatOf(int32_t raw) const;
    int32_t RawOf(double x) const;
    // In the owner's variable, or here when there is none.
    int32_t ReadRaw() const;
    void WriteRaw(int32_t raw);
    int32_t Clamp(int32_t raw) const;
    // Under the text lock.
    std::string ReadText() const;
    void WriteText(const std::string& text);
    std::string CutText(const std::string& text) const;

    std::string ShownText(int32_t raw) const;
    std::string FillTitle(const std::string& variant, size_t from, int32_t raw, const std::string& text) const;

    std::string IdentifierOf(int32_t raw) const;
    std::string ChosenIdentifier() const;
    void KeepIdentifier(const std::string& identifier, int32_t raw);
    std::string StoredIdentifier() const;
    void KeepStored(const std::string& identifier, int32_t raw);
    void WidenRangeToItems();
    void CompileGrayConditions();
    bool EvaluateGray();  // true when a state changed
    void ReevaluateGray();
    void ForgetGraySource(CNfParameter* source);

    // The tree ends. With the owner: it and its variable are gone already, so nobody is told and nothing written.
    void LeaveTree(bool withOwner);
    bool SetLinkMaster(CNfParameter* master);  // false when that would close a ring
    void CopyFromMaster();
    void DetachLinks();

    CNfParameterCallback* owner_ = nullptr;
    CNfParameterTree* tree_ = nullptr;
    CNfParameter* linkMaster_ = nullptr;
    std::vector<CNfParameter*> links_;  // whose master this is
    int linksMade_ = 0;
    bool hasOwnTitle_ = false;                // a link whose title was set
    CNfShared<bool> countsAtMaster_ = false;  // a link with clients of its own

    void* bound_ = nullptr;
    int boundLength_ = 0;
    CNfShared<int32_t> raw_ = 0, stored_ = 0;
    std::string text_, storedText_;
    // With StoreByIdentifier: which choice is meant, also while the list does not have it, and the raw value then.
    std::string identifier_;
    int32_t identifierRaw_ = 0;
    std::string storedIdentifier_;  // likewise of the stored value; empty: what the list calls that number
    CNfMultistringList items_;

    CNfShared<bool> modified_ = false, grayed_ = false, forcedGray_ = false, restricted_ = false;
    bool finalized_ = false;
    bool described_ = false;  // came from a descriptor: default and stored values are the engine's

    // References of a descriptor that was read: numbers, until the whole tree is there.
    int32_t masterIndex_ = -1;
    std::vector<int32_t> memberIndexes_, memberIndexes2_;

    CNfListenerList<CNfParameter> dependents_;  // whose grey conditions name this one
    std::vector<CNfParameter*> graySources_;    // in whose dependents_ this one stands
    CNfShared<uint64_t> itemGrayStates_ = 0;    // digest of the grey flags of all items
};
