#pragma once

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
}

// clang-format off
#define STREAM_LIBRARY_FUNCTIONS(F) \
    F(av_dict_free) F(av_dict_get) F(av_dict_set) F(av_frame_alloc) F(av_frame_free) F(av_free) F(av_get_packed_sample_fmt) \
    F(av_malloc) F(av_max_alloc) F(av_packet_alloc) F(av_packet_free) F(av_packet_unref) F(av_probe_input_format3) F(av_read_frame) \
    F(av_log_set_level) F(avcodec_alloc_context3) F(avcodec_find_decoder) F(avcodec_free_context) F(avcodec_open2) \
    F(avcodec_parameters_to_context) F(avcodec_receive_frame) F(avcodec_send_packet) \
    F(avformat_alloc_context) F(avformat_close_input) F(avformat_open_input) F(avio_alloc_context) F(avio_context_free)
// clang-format on

namespace bassstreaming {

// What is called of FFmpeg, under its own names. It brings more than a hundred libraries along, which an engine that
// plays no stream should not have to carry: so it is loaded when it is first asked for, and then stays.
struct StreamLibrary {
#define STREAM_LIBRARY_MEMBER(name) decltype(&::name) name = nullptr;
    STREAM_LIBRARY_FUNCTIONS(STREAM_LIBRARY_MEMBER)
#undef STREAM_LIBRARY_MEMBER
};

// Null when it is not installed. Any thread but an audio thread.
const StreamLibrary* AcquireStreamLibrary();

}  // namespace bassstreaming
