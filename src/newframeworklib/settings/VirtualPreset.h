#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "nfcommonlib/threads/SimpleMutex.h"

class CVirtualPreset_file;
class CVirtualPreset_section;
class CVirtualPreset_SectionContainer;

// Settings and preset files: sections that may stand in each other, and items "key=value". Names ignore case. What a
// file holds that the program does not know stays where it stands.
//
//     [Inst 1: Settings]
//     post_boot_delay=5
//     [ItemList][Item0]
//     note*=two\nlines
//
// Any thread may use a file. Pointers to sections and items stay valid until the file object is deleted, also when they
// have been removed from it.

// Callers pass what a look-up gave them, so all operations take a missing (null) item: reading gives "" or the default,
// writing does nothing.
class CVirtualPreset_item {
public:
    CVirtualPreset_item(CVirtualPreset_file& file, std::string key) : file_(file), key_(std::move(key)) {}
    CVirtualPreset_item(const CVirtualPreset_item&) = delete;

    static std::string GetValueText(const CVirtualPreset_item* item);
    static int GetInt(const CVirtualPreset_item* item, int defaultValue = 0);
    static void SetValue(CVirtualPreset_item* item, const std::string& text);
    static void SetInt(CVirtualPreset_item* item, int value);
    // Hexadecimal digits. Reading fails on another length or a foreign character and leaves the bytes alone.
    static void SetBinary(CVirtualPreset_item* item, const void* bytes, int n);
    [[nodiscard]] static bool GetBinary(const CVirtualPreset_item* item, void* bytes, int n);
    // Makes a missing item with the default.
    static std::string GetValueOr(CVirtualPreset_SectionContainer* container, const char* key, const char* defaultText);

    std::string GetKey() const { return key_; }

    // --- Idle: no program switches these on ---
    // The item as a variable that a parameter can be bound to; the text follows when the file is saved.
    int32_t* BindInt();

private:
    friend class CVirtualPreset_file;
    friend class CVirtualPreset_SectionContainer;

    void FetchBoundInt();  // under the file's lock

    CVirtualPreset_file& file_;
    const std::string key_;
    std::string text_;
    bool isPresent_ = false;  // false: removed, but somebody may still point here
    std::unique_ptr<int32_t> boundInt_;
};

// A file or a section. Look-ups answer null when there is none.
class CVirtualPreset_SectionContainer {
public:
    virtual ~CVirtualPreset_SectionContainer();
    CVirtualPreset_SectionContainer(const CVirtualPreset_SectionContainer&) = delete;

    CVirtualPreset_section* FindSection(const char* name);
    CVirtualPreset_section* FindOrAddSection(const char* name);
    int GetSectionCount();
    CVirtualPreset_section* GetSection(int i);  // in the order of the file
    void RemoveAllSections();

    CVirtualPreset_item* FindItem(const char* key);
    CVirtualPreset_item* FindOrAddItem(const char* key);
    CVirtualPreset_item* FindOrAddItemWith(const char* key, const char* defaultText);
    CVirtualPreset_item* FindOrAddItemWith(const char* key, int defaultValue);
    int GetItemCount();
    CVirtualPreset_item* GetItem(int i);  // in the order of the file
    void RemoveItem(const char* key);
    void RemoveAll();  // items and sections

protected:
    explicit CVirtualPreset_SectionContainer(CVirtualPreset_file& file) : file_(file) {}

private:
    friend class CVirtualPreset_file;

    // What stands below a header: an item, or a line that is kept as it is.
    struct Line {
        CVirtualPreset_item* item = nullptr;
        std::string verbatim;
    };
    template <class T>
    using ByName = std::unordered_map<std::string, std::unique_ptr<T>>;  // lower-case, with all that were removed

    CVirtualPreset_item& AddItem(const std::string& key, size_t line);
    void Forget();  // everything, without a mark that the file has changed

    CVirtualPreset_file& file_;
    std::vector<Line> lines_;
    std::vector<CVirtualPreset_section*> sections_;
    ByName<CVirtualPreset_item> allItems_;
    ByName<CVirtualPreset_section> allSections_;
};

class CVirtualPreset_section : public CVirtualPreset_SectionContainer {
public:
    CVirtualPreset_section(CVirtualPreset_file& file, std::string name)
        : CVirtualPreset_SectionContainer(file), name_(std::move(name)) {}
    std::string GetName() const { return name_; }

private:
    const std::string name_;
};

class CVirtualPreset_file : public CVirtualPreset_SectionContainer {
public:
    static constexpr int kMaxBytes = 16 << 20;

    CVirtualPreset_file() : CVirtualPreset_SectionContainer(*this) {}

    void ConstructEmpty();                     // no path: for texts in memory
    void ConstructFromPath(const char* path);  // does not read it

    // True when the file was read. A missing one gives empty content; so does one that makes no sense, and that one is
    // put aside as "NAME.bad" before the next Save.
    bool Load();
    bool LoadFromMemory(const char* text, int length);
    int GetTextLength() { return static_cast<int>(GetText().size()); }
    std::string GetText();

    bool IsDirty();
    uint32_t GetChangeTime();  // tick count of the first change that is not saved, 0: none
    // True when the disk holds the content. The old file stays whole until the new one is complete on the medium.
    [[nodiscard]] bool Save();
    [[nodiscard]] bool SaveCopy(const char* path);

    std::string GetFileName() const;  // without its folder
    std::string GetPath() const;
    bool HasSection(const char* name) { return FindSection(name) != nullptr; }

    using CVirtualPreset_SectionContainer::FindItem;
    using CVirtualPreset_SectionContainer::FindOrAddItem;
    CVirtualPreset_item* FindItem(const char* section, const char* key);
    CVirtualPreset_item* FindOrAddItem(const char* section, const char* key);

    // --- Idle: no program switches these on ---
    int WriteToMemory(char* buffer, int size);  // bytes written, 0 when it does not fit

private:
    friend class CVirtualPreset_item;
    friend class CVirtualPreset_SectionContainer;

    // The disk is written under it too.
    struct Guard : CGrabSimpleMutex {
        explicit Guard(CSimpleMutex& lock) : CGrabSimpleMutex(&lock, "CVirtualPreset_file") {}
    };

    bool Parse(std::string_view bytes);
    CVirtualPreset_SectionContainer* OpenSection(std::string_view header);  // null when it has no end
    void ParseLine(CVirtualPreset_SectionContainer& section, std::string_view line);
    void MarkDirty();
    void FetchBoundInts();
    bool PutAside();

    mutable CSimpleMutex lock_{"CVirtualPreset_file::lock"};  // guards everything in the file
    std::string path_;
    bool isUnreadable_ = false;  // what the disk holds is to be put aside
    uint32_t changeTime_ = 0;
    std::vector<CVirtualPreset_item*> boundItems_;
};
