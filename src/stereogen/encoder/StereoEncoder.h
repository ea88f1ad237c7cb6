#pragma once

#include <array>

#include "stereogen/base/Remembered.h"
#include "stereogen/base/buffers/AlignedFloats.h"
#include "stereogen/modules/base/StGenModule.h"
#include "stereogen/modules/filters/StreamFftFilter.h"
#include "stereogen/settings/EncoderSettings.h"

class RdsGenerator;
struct ChainBlockRecord;

// The FM stereo composite: left + right, their difference on a 38 kHz subcarrier, the 19 kHz pilot and RDS on 57 kHz.
// The clippers turn a block into the composite and back many times, so the carriers of the block are tables.
//
// One encoder makes the tables, in block order, because that moves the RDS data on; the encoder of each processing
// thread copies them. Samples are windowed frames at the composite's rate, 1 to 16384 of them; there 16384 is 100 %
// modulation, which left = right = 8192 reach.
//
// An operation covers a part of the block: 1 the first half, 2 the second half, anything else all of it. Halves are
// idle. Both may run at once on two threads. Their transforms cover one half each, so the results differ a little from
// those of whole blocks.
//
// Besides the subcarrier's own component the composite may use the one in quadrature to it, which receivers ignore:
// taken up by DemodulateMpx, put back by ComposeMpx, it gives the clippers more room.
class StereoEncoder : public StGenModule {
public:
    static constexpr int kMaxSamples = 16384;

    StereoEncoder();

    // Default settings, no carriers. The filter of the RDS signal keeps its contents.
    void Reset() override;

    EncoderSettings settings;  // set before the block's tables are made, but for quad_cutoff_hz

    // The record must stay as it is until the block is done.
    void PrepareBlock(const ChainBlockRecord& block, RdsGenerator& rds);
    void CopyBlockTables(const ChainBlockRecord& block, const StereoEncoder& source);

    // Count is in samples of the chain, factor the composite's rate over theirs.
    void ComposeMpx(int part, float* left_to_composite, float* right, int count, int factor, bool use_quadrature);

    // With quadrature_only just the quadrature component is measured. Its limit is a part of the full composite; from
    // 0.707 up there is none.
    void DemodulateMpx(int part, float* composite_to_left, float* right, int count, int factor, bool use_quadrature,
                       float quadrature_limit, bool quadrature_only);

    void FilterQuadrature(int part);  // low-pass at settings.quad_cutoff_hz

    bool shapes_sidebands() const { return settings.shapes_sidebands; }

    bool quad_used = false;  // a quadrature component was measured or added since the tables were made

    float* quadrature() { return quadrature_.data(); }  // the component itself, at the level of the composite

    // Tables of the block: 0.5 * window * (pilot + RDS), and the subcarrier. With halves their ends are faded so that
    // each half continues into itself.
    const float* pilot_rds(bool halves) const { return (halves ? half_ : whole_).pilot_rds.data(); }
    const float* subcarrier(bool halves) const { return (halves ? half_ : whole_).in_phase.data(); }

    const float* rds_feed() const { return rds_feed_.data(); }  // RDS baseband; 0.5 is 100 %
    float pilot_phase() const { return pilot_phase_; }          // at the end of the block, in cycles

    // --- Idle: no program switches these on ---
    void prepare_halves();  // makes their tables from those of the block

    // At the end of the block: filters the quadrature component and adds the overlap of the block before.
    using QuadratureTail = std::array<float, kMaxSamples>;
    void FilterQuadratureOverlap(Remembered<QuadratureTail>& remembered_tail, BlockTurn turn);
    const float* overlapped_quadrature() const { return quadrature_out_.data(); }

private:
    struct Carriers {
        AlignedFloats pilot_rds{kMaxSamples}, in_phase{kMaxSamples}, quadrature{kMaxSamples};
    };

    // Gains that turn the double sideband around 38 kHz into a vestigial one.
    struct SidebandCurve {
        AlignedFloats gains{kMaxSamples / 2 + 1};
        float rate = -1;
        int mode = -1;
        int size = -1;
    };

    // What one call works on.
    struct Segment {
        int begin, end;
        int order;        // of a transform over it
        float* spectrum;  // work memory of the thread
        const Carriers& carriers;
        const SidebandCurve& curve;
    };

    struct HeldSample {
        float pilot = 0, in_phase = 0, quadrature = 0, carrier = 0, baseband = 0;
    };

    Segment segment(int part, int length);
    bool mono_only() const { return settings.mono && !settings.keep_subcarrier; }
    void start_block(const ChainBlockRecord& block);
    void make_new_samples(int first, RdsGenerator& rds);
    void low_pass_quadrature(const Segment& segment);

    const ChainBlockRecord* block_ = nullptr;
    const float* window_ = nullptr;
    Carriers whole_, half_;
    AlignedFloats pilot_rds_sum_{kMaxSamples};  // without window
    AlignedFloats rds_feed_{kMaxSamples};
    AlignedFloats quadrature_{kMaxSamples}, quadrature_out_{kMaxSamples};
    AlignedFloats spectra_[2] = {AlignedFloats(kMaxSamples + 2), AlignedFloats(kMaxSamples + 2)};

    StreamFftFilter rds_filter_;
    HeldSample held_;  // goes into the tables next
    float last_pilot_level_ = -1;
    float pilot_phase_ = 0;

    // --- Idle: no program switches these on ---
    void prepare_sidebands();
    void compose_shaped_sidebands(const Segment& segment, float* x, const float* y) const;
    void update_curve(SidebandCurve& curve, int size) const;
    void compose_single_sideband(const Segment& segment, float* x, const float* y) const;
    void compose_vestigial_sideband(const Segment& segment, float* x, const float* y) const;

    SidebandCurve whole_curve_, half_curve_;
};
