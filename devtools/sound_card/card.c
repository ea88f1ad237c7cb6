// A sound card that exists only in the program that opens it, as a plugin of ALSA. It keeps time, loses blocks that
// come too late, and follows the clock of a studio. prove.sh shows how it is compiled, and what alsa.conf says of it:
//     folder "/tmp/card"    required; its files change the card while it runs:
//                               clock     the studio's, in Hz; any other rate is refused. 0: it is missing
//                               pulled    while this file exists, the card is out
//     format "S32_LE"       the only one
//     channels 8            as many as there are; fewer are taken too
//     period 0, periods 0   frames in a period, and periods in the buffer; 0: any
#include <alsa/asoundlib.h>
#include <alsa/pcm_external.h>
#include <sys/timerfd.h>

struct card {
    snd_pcm_ioplug_t io;
    char folder[256];
    double position;             // frames since the start
    snd_pcm_uframes_t reported;  // of these
    double seconds;              // when the position was last moved; 0: the card rests
};

static double now(void) {
    struct timespec t;
    clock_gettime(CLOCK_MONOTONIC, &t);
    return (double)t.tv_sec + 1e-9 * (double)t.tv_nsec;
}

static FILE* find(const struct card* card, const char* name) {
    char path[300];
    snprintf(path, sizeof path, "%s/%s", card->folder, name);
    return fopen(path, "re");
}

static int is_pulled(const struct card* card) {
    FILE* const file = find(card, "pulled");
    if (file) fclose(file);
    return file != NULL;
}

// Its own when there is no outside one.
static unsigned clock_hz(const struct card* card) {
    unsigned hz = card->io.rate;
    FILE* const file = find(card, "clock");
    if (file && fscanf(file, "%u", &hz) != 1) hz = card->io.rate;
    if (file) fclose(file);
    return hz;
}

static int set_timer(snd_pcm_ioplug_t* io, double seconds) {
    const struct timespec period = {.tv_nsec = (long)(1e9 * seconds)};
    const struct itimerspec timer = {period, period};
    return timerfd_settime(io->poll_fd, 0, &timer, NULL);
}

static int hw_params(snd_pcm_ioplug_t* io, snd_pcm_hw_params_t* parameters) {
    (void)parameters;
    return clock_hz(io->private_data) == io->rate ? 0 : -EPERM;
}

static int prepare(snd_pcm_ioplug_t* io) {
    struct card* const card = io->private_data;
    card->position = 0;
    card->reported = 0;
    return is_pulled(card) ? -ENODEV : 0;
}

static int start(snd_pcm_ioplug_t* io) {
    ((struct card*)io->private_data)->seconds = now();
    return set_timer(io, (double)io->period_size / io->rate);
}

static int stop(snd_pcm_ioplug_t* io) {
    ((struct card*)io->private_data)->seconds = 0;
    return set_timer(io, 0);
}

static snd_pcm_sframes_t pointer(snd_pcm_ioplug_t* io) {
    struct card* const card = io->private_data;
    if (is_pulled(card)) snd_pcm_ioplug_set_state(io, SND_PCM_STATE_DISCONNECTED);
    if (card->seconds > 0 && io->state != SND_PCM_STATE_DISCONNECTED) {
        const double seconds = now();
        card->position += (seconds - card->seconds) * clock_hz(card);
        card->seconds = seconds;
        const snd_pcm_uframes_t next = (snd_pcm_uframes_t)card->position;
        if (next - card->reported > snd_pcm_ioplug_hw_avail(io, io->hw_ptr, io->appl_ptr)) return -EPIPE;
        card->reported = next;
    }
    return (snd_pcm_sframes_t)(card->reported % io->buffer_size);
}

static snd_pcm_sframes_t transfer(snd_pcm_ioplug_t* io, const snd_pcm_channel_area_t* areas, snd_pcm_uframes_t offset,
                                  snd_pcm_uframes_t frames) {
    if (io->stream == SND_PCM_STREAM_CAPTURE) snd_pcm_areas_silence(areas, offset, io->channels, frames, io->format);
    return (snd_pcm_sframes_t)frames;
}

static int poll_revents(snd_pcm_ioplug_t* io, struct pollfd* descriptors, unsigned count, unsigned short* events) {
    uint64_t periods;
    (void)count;
    if (descriptors->revents & POLLIN) (void)!read(io->poll_fd, &periods, sizeof periods);
    *events = io->stream == SND_PCM_STREAM_CAPTURE ? POLLIN : POLLOUT;
    return 0;
}

static int close_card(snd_pcm_ioplug_t* io) {
    close(io->poll_fd);
    free(io->private_data);
    return 0;
}

static const snd_pcm_ioplug_callback_t kCalls = {.start = start,
                                                 .stop = stop,
                                                 .pointer = pointer,
                                                 .transfer = transfer,
                                                 .close = close_card,
                                                 .hw_params = hw_params,
                                                 .prepare = prepare,
                                                 .poll_revents = poll_revents};

static void set_range(snd_pcm_ioplug_t* io, int what, long only, long least, long most) {
    snd_pcm_ioplug_set_param_minmax(io, what, (unsigned)(only ? only : least), (unsigned)(only ? only : most));
}

SND_PCM_PLUGIN_DEFINE_FUNC(card) {
    (void)root;
    const char *folder = "", *format = "S32_LE";
    long channels = 8, period = 0, periods = 0;
    snd_config_iterator_t at, next;
    snd_config_for_each(at, next, conf) {
        snd_config_t* const entry = snd_config_iterator_entry(at);
        const char* id;
        if (snd_config_get_id(entry, &id) < 0) continue;
        if (!strcmp(id, "folder")) snd_config_get_string(entry, &folder);
        if (!strcmp(id, "format")) snd_config_get_string(entry, &format);
        if (!strcmp(id, "channels")) snd_config_get_integer(entry, &channels);
        if (!strcmp(id, "period")) snd_config_get_integer(entry, &period);
        if (!strcmp(id, "periods")) snd_config_get_integer(entry, &periods);
    }
    struct card* const card = calloc(1, sizeof *card);
    if (!card) return -ENOMEM;
    snprintf(card->folder, sizeof card->folder, "%s", folder);
    snd_pcm_ioplug_t* const io = &card->io;
    *io = (snd_pcm_ioplug_t){.version = SND_PCM_IOPLUG_VERSION,
                             .name = "Card of a test",
                             .callback = &kCalls,
                             .private_data = card,
                             .poll_events = POLLIN,
                             .poll_fd = timerfd_create(CLOCK_MONOTONIC, TFD_NONBLOCK | TFD_CLOEXEC)};
    const int error = is_pulled(card) ? -ENODEV : snd_pcm_ioplug_create(io, name, stream, mode);
    if (error < 0) {
        close_card(io);
        return error;
    }
    const unsigned kAccesses[] = {SND_PCM_ACCESS_MMAP_INTERLEAVED, SND_PCM_ACCESS_RW_INTERLEAVED};
    const unsigned kRates[] = {44100, 48000, 88200, 96000, 176400, 192000};
    const unsigned sampleFormat = (unsigned)snd_pcm_format_value(format);
    const long frameBytes = channels * snd_pcm_format_physical_width((snd_pcm_format_t)sampleFormat) / 8;
    snd_pcm_ioplug_set_param_list(io, SND_PCM_IOPLUG_HW_ACCESS, 2, kAccesses);
    snd_pcm_ioplug_set_param_list(io, SND_PCM_IOPLUG_HW_FORMAT, 1, &sampleFormat);
    snd_pcm_ioplug_set_param_list(io, SND_PCM_IOPLUG_HW_RATE, 6, kRates);
    set_range(io, SND_PCM_IOPLUG_HW_CHANNELS, period ? channels : 0, 1, channels);
    set_range(io, SND_PCM_IOPLUG_HW_PERIOD_BYTES, period * frameBytes, 64, 8192 * frameBytes);
    set_range(io, SND_PCM_IOPLUG_HW_PERIODS, periods, 2, 1024);
    set_range(io, SND_PCM_IOPLUG_HW_BUFFER_BYTES, 0, 128, 65536 * frameBytes);
    *pcmp = io->pcm;
    return 0;
}
SND_PCM_PLUGIN_SYMBOL(card);
