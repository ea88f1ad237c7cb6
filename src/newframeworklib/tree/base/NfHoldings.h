#pragma once

#include <memory>
#include <vector>

#include "nfcommonlib/text/StringAbbr.h"

class CNfAudioList;
class CNfAudioSet;
class CNfBitmap;
class CNfFileTransfer;
class CNfObjectServer;
class CNfOnlineHelpMgr;
class CNfSxSrcList;
class CNfVis;
class CNfVisClient;
class CNfVisData;
class CNfVisGraphMgr;
class CNfVisList;
struct CNfVisDataConfig;
struct CStdStringKeyValue;

// What a tree holds besides its parameters: audio sets and their routing, meters, graphs and other visualisation,
// source lists, online help, bitmaps. Every tree (CNfObjectMgr) is one.
//
// Lists are complete when the tree is finalised and do not grow afterwards, so they are read without a lock. Look-ups
// by number answer null out of range. Everything that declares runs on the thread that builds the tree.
class CNfModelHoldings {
public:
    CNfModelHoldings();
    virtual ~CNfModelHoldings();
    CNfModelHoldings(const CNfModelHoldings&) = delete;
    CNfModelHoldings& operator=(const CNfModelHoldings&) = delete;

    virtual CNfObjectServer* AsServer() { return nullptr; }  // the whole tree; null for holdings without one

    CNfAudioList* GetMasterAudioList();  // owns every audio set of the tree
    int GetAudioListCount() const;
    CNfAudioList* GetAudioList(int n);
    bool HasAudioSetOfKind(int kind);
    // Makes the audio and vis lists up to this number; a title that is not empty is given to the last.
    void NeedLists(int number, const CStringAbbr& title);

    bool SetAudioListTitle(int n, const CStringAbbr& title);  // false out of range
    bool SetVisListTitle(int n, const CStringAbbr& title);

    int GetVisCount() const;
    CNfVis* GetVis(int i);
    // List -1 counts as 0. Null, with a log line, once the tree is finished.
    CNfVis* AddVis(std::unique_ptr<CNfVis> vis, int list, int instance, int core);
    CNfVis* AppendVis(std::unique_ptr<CNfVis> vis);  // keeps its instance and core, and joins no list
    int GetVisListCount() const;
    CNfVisList* GetVisList(int n);
    CNfVisGraphMgr& GetVisGraphMgr();
    virtual void OnVisWatched(CNfVis*, CNfVisClient*) {}
    virtual void OnVisUnwatched(CNfVis*, CNfVisClient*) {}

    int GetVisDataCount() const;
    CNfVisData* GetVisData(int i);
    CNfVisData* FindVisData(const char* name);
    // Streams stand in the order of their names. Null, with a log line, once the tree is finished.
    CNfVisData* AddVisData(std::unique_ptr<CNfVisData> stream);

    int GetSxSrcListCount() const;
    CNfSxSrcList* GetSxSrcList(int n);  // until the tree is finalised it makes the lists up to this one
    CNfOnlineHelpMgr& GetOnlineHelpMgr();
    virtual CNfFileTransfer* GetFileTransfer();

    int GetBitmapCount() const;
    CNfBitmap* GetBitmap(int i);
    CNfBitmap* FindObjectById(int id);
    void AddBitmap(int id, const void* png, int size);  // a known id gets the new picture

    std::vector<CStdStringKeyValue>& GetUserInterfaceSettings();  // defaults for the GUI's own settings
    void AddUserInterfaceSetting(const char* name, const char* value);

    // Life of the tree; CNfBuilder and the remote client's tree call these.
    void FinalizeHoldings();  // parameters are complete; sets and vis objects that are finalised already stay alone
    void StartVis();
    void SignalVis();  // asks the vis thread to end
    void StopVis();    // and waits for it
    void DestroyHoldings();
    void ResetHoldings();  // destroys them and lets everything be declared anew

    // --- Idle: no program switches these on ---
    CNfVisData* AddVisData(const CNfVisDataConfig& config, const char* name);
    // A title for the sources of monitor outputs. They set theirs, but no page reads it.
    void SetPatchPointTitle(const CStringAbbr& title);
    const CStringAbbr& GetPatchPointTitle() const;

private:
    struct Holdings;
    std::unique_ptr<Holdings> holdings_;
};
