// Preloaded into a program, it makes an hour of the calendar pass in HOUR_S seconds; all other clocks stay. Most of
// that time goes to the four minutes around the full hour, so that nobody takes what happens then for a clock that was
// set.
#define _GNU_SOURCE
#include <math.h>
#include <stdlib.h>
#include <sys/syscall.h>
#include <time.h>
#include <unistd.h>

static const double kSlowShare = 0.75, kSlowS = 240, kHourS = 3600;
static double started, hourS;

static double read_calendar(void) {
    struct timespec now;
    syscall(SYS_clock_gettime, CLOCK_REALTIME, &now);
    return now.tv_sec + now.tv_nsec * 1e-9;
}

__attribute__((constructor)) static void start(void) {
    started = read_calendar();
    hourS = atof(getenv("HOUR_S"));
}

int clock_gettime(clockid_t clock, struct timespec* now) {
    if (clock != CLOCK_REALTIME) return syscall(SYS_clock_gettime, clock, now);
    double hours, seconds = floor(started / kHourS) * kHourS - kSlowS / 2;
    const double part = modf((read_calendar() - started) / hourS, &hours);
    seconds += hours * kHourS;
    seconds += part < kSlowShare ? part / kSlowShare * kSlowS
                                 : kSlowS + (part - kSlowShare) / (1 - kSlowShare) * (kHourS - kSlowS);
    now->tv_sec = seconds;
    now->tv_nsec = (seconds - now->tv_sec) * 1e9;
    return 0;
}
