// Tells when the machine itself stands still, which no program can help: a line for each wake-up of a real-time process
// that came over LIMIT_MS too late, with the time, the core and the delay. There is one on each core, above the priority
// of the engine's audio threads: they take no more than microseconds, and what holds them up is the machine. Needs root.
//     stalls LIMIT_MS
#define _GNU_SOURCE
#include <sched.h>
#include <signal.h>
#include <stdio.h>
#include <stdlib.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <time.h>
#include <unistd.h>

static const long kPeriodNs = 5000000, kNsPerSecond = 1000000000;
static const int kPriority = 60;

static double seconds(clockid_t clock) {
    struct timespec now;
    clock_gettime(clock, &now);
    return now.tv_sec + 1e-9 * now.tv_nsec;
}

static void watch(int core, double limit_ms) {
    struct timespec due;
    clock_gettime(CLOCK_MONOTONIC, &due);
    while (1) {
        due.tv_nsec += kPeriodNs;
        due.tv_sec += due.tv_nsec / kNsPerSecond;
        due.tv_nsec %= kNsPerSecond;
        clock_nanosleep(CLOCK_MONOTONIC, TIMER_ABSTIME, &due, NULL);
        const double late_ms = 1000 * (seconds(CLOCK_MONOTONIC) - due.tv_sec - 1e-9 * due.tv_nsec);
        if (late_ms <= limit_ms) continue;
        printf("%.4f %d %.1f\n", seconds(CLOCK_REALTIME), core, late_ms);
        clock_gettime(CLOCK_MONOTONIC, &due);
    }
}

int main(int count, char** arguments) {
    const struct sched_param priority = {.sched_priority = kPriority};
    if (count != 2 || sched_setscheduler(0, SCHED_FIFO, &priority) != 0) return 2;
    setlinebuf(stdout);
    for (int core = 0; core < sysconf(_SC_NPROCESSORS_ONLN); ++core) {
        if (fork() != 0) continue;
        cpu_set_t own;
        CPU_ZERO(&own);
        CPU_SET(core, &own);
        sched_setaffinity(0, sizeof own, &own);
        prctl(PR_SET_PDEATHSIG, SIGKILL);
        watch(core, atof(arguments[1]));
    }
    wait(NULL);
}
