#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <unordered_map>

#include "corvexlib/rds/ReadMetadataNf.h"
#include "newframeworklib/params/NfParameterFields.h"

class CNfBuilder;
class CNfParameter;
class CNfParameterCallback;
class CNfTableDeclarer;
class CRdsMonitor;
class RdsGenerator;
struct RdsRow;

// callbackId of the RDS parameters. Those of UECP servers, other networks and AF networks have their number as
// callbackIndex.
enum RdsParameterId : int {
    kRdsPi = 34222,
    kRdsRtEnable,
    kRdsClockEnable,
    kRdsTpEnable,
    kRdsPtyCode,
    kRdsPtyDynamic,
    kRdsPtyn,
    kRdsPtynEnabled,
    kRdsStereo,
    kRdsArtificialHead,
    kRdsCompressed,
    kRdsMusic,
    kRdsTa,
    kRdsTaTimeout,
    kRdsPs,
    kRdsRt,
    kRdsLevel,
    kRdsLevelMono,
    kRdsEnable,
    kRdsRbdsMode,
    kRdsEcc,
    kRdsEws,
    kRdsEonEnable,
    kRdsEonFilterPsn,
    kRdsEonSlot,
    kRdsEonAfList,
    kRdsLanguage,
    kRdsGroupSeq,
    kRdsExtGroupSeq,
    kRdsAf,  // and 25 more
    kUecpPort = 34277,
    kUecpAddressing,
    kUecpOn,
    kUecpSlowLabeling,
    kRdsUseAfMethodB,
    kRdsAfMain,
    kRdsAfEqual,
    kRdsAfRegional,
};

inline constexpr int kRdsEonParameterSlots = 9;
inline constexpr int kRdsAfParameterNetworks = 16;

struct Corvex_Trevo_RDS_Setup {
    CNfBuilder* builder = nullptr;
    bool externalInputs = false;  // two composite inputs from which RDS can be taken
    std::string defaultPs = "DEFAULT", defaultRt = "Default RadioText";
    bool monoLevel = false;                  // an injection level of its own for mono
    CRdsMonitor* externalDecoder = nullptr;  // of the external input
    ReadMetadataSetup psReader{.sourceTitle = MakeTitle("PS Source|PS Src"),
                               .keySuffix = "_ps",
                               .defaultLocation = "c:\\automation\\rds_ps.txt"};
    ReadMetadataSetup rtReader{.sourceTitle = MakeTitle("RT Source|RT Src"),
                               .keySuffix = "_rt",
                               .defaultLocation = "c:\\automation\\rds_rt.txt",
                               .withTemplate = true};

    // --- Idle: no program sets these, so their defaults hold ---
    bool musicAuto = false, stereoAuto = false;  // "Auto" is offered
    // Now playing may come from files, not only from the web. Its location then has the key "read_md_file_name_rt",
    // while `CCompositeRoad`, help and backups know "read_md_url_rt": mend that first, or the engine crashes at its
    // start.
    bool metadataFiles = false;
    int afCount = 25, afPerRow = 5;
    CNfParameterAutoGrayList grayConditions;  // for all parameters
    CStringAbbr pageTitle = MakeTitle("Main", "rds_main");
    bool aboutOnMain = false;  // the version on the first page, not on one of its own
};

// What a parameter does to the RDS unit when it has changed.
using RdsEffect = void (*)(RdsGenerator& rds, const CNfParameter& parameter);

// The RDS parameters by their keys. Which of them exist depends on the set-up: one that doesn't reads as 0 or empty,
// and showing something in it does nothing.
class CRdsParameterSet {
public:
    void Declare(const Corvex_Trevo_RDS_Setup& setup, CNfParameterCallback* owner, CReadMetadataNf& psReader,
                 CReadMetadataNf& rtReader);

    // Does to the RDS unit what the parameter's row says. False when it says nothing.
    [[nodiscard]] bool Apply(RdsGenerator& rds, const CNfParameter& parameter) const;

    CNfParameter* Find(const std::string& key) const;
    int Value(const std::string& key) const;
    std::string Text(const std::string& key) const;
    bool IsAnyUecpOn() const;  // the operator has a server for station automation on, whether or not RDS is

    // Readouts. The owner is not told.
    void ShowText(const std::string& key, const std::string& text) const;
    void ShowValue(const std::string& key, int value) const;
    void ShowTitle(const std::string& key, const CStringAbbr& title, uint32_t colour = kNfNoColour) const;

private:
    void DeclareRows(CNfTableDeclarer& declarer, std::span<const RdsRow> rows);
    void DeclareMainPage(CNfTableDeclarer& declarer, const Corvex_Trevo_RDS_Setup& setup);
    void DeclareStationId(CNfTableDeclarer& declarer, const Corvex_Trevo_RDS_Setup& setup, CReadMetadataNf& psReader,
                          CReadMetadataNf& rtReader);
    void DeclareTypeAndFlags(CNfTableDeclarer& declarer, const Corvex_Trevo_RDS_Setup& setup);
    void DeclareOtherNetworks(CNfTableDeclarer& declarer, CNfBuilder& builder);
    void DeclareFrequencies(CNfTableDeclarer& declarer, const Corvex_Trevo_RDS_Setup& setup);

    CNfParameterCallback* owner_ = nullptr;
    std::unordered_map<std::string, CNfParameter*> parameters_;
    std::unordered_map<const CNfParameter*, RdsEffect> effects_;
};
