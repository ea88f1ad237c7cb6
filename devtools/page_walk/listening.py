"""The measurements of listening.sh. Each prints its figures and exits with 0 when they are good."""
import ctypes
import subprocess
import sys
import threading
import time

import numpy as np

RATE = 48000


def tone(path, least, most):
    """The level of 1 kHz in the last second of raw 16-bit stereo, which holds little else."""
    left = np.fromfile(path, "<i2")[::2][-RATE:] / 32768
    if len(left) < RATE or not left.any():
        return False
    power = np.abs(np.fft.rfft(left * np.hanning(RATE))) ** 2
    level, share = 10 * np.log10(2 * np.mean(left**2)), power[990:1011].sum() / power.sum()
    print(f"        {level:.2f} dBFS, {share:.2%} of it at 1 kHz")
    return float(least) <= level <= float(most) and share > 0.99


def gaps(path, seconds):
    """Counts the places where a 1 kHz tone does not go on as a sine would, from its third second on."""
    raw = subprocess.run(["sox", path, "-t", "f32", "-", "remix", "1"], capture_output=True, check=True).stdout
    x = np.frombuffer(raw, "<f4")
    x = x[np.argmax(np.abs(x) > 0.01) + 2 * RATE:]
    residue = np.abs(x[2:] - np.float32(2 * np.cos(2 * np.pi * 1000 / RATE)) * x[1:-1] + x[:-2])
    breaks = np.unique(np.flatnonzero(residue > 0.002) // RATE)
    level = 10 * np.log10(2 * np.mean(x.astype(float) ** 2))
    print(f"        {len(x) / RATE:.0f} s at {level:.2f} dBFS; {len(breaks)} seconds with a break: {breaks[:20].tolist()}")
    return len(x) >= (float(seconds) - 5) * RATE and len(breaks) == 0


def onsets(is_on, seconds):
    """The times at which is_on() turns true, at least a second apart."""
    times, was_on, end = [0], True, time.monotonic() + seconds
    while (now := time.monotonic()) < end:
        on = is_on()
        if on and not was_on and now - times[-1] > 1:
            times.append(time.monotonic())
        was_on = on
    return np.array(times[1:])


def click(x, y, seconds=30):
    """Sound from the null sink against a pixel of the screen that the meter lights."""
    xlib = ctypes.CDLL("libX11.so.6")
    xlib.XOpenDisplay.restype = xlib.XGetImage.restype = xlib.XDefaultRootWindow.restype = ctypes.c_void_p
    display = ctypes.c_void_p(xlib.XOpenDisplay(None))
    root = ctypes.c_void_p(xlib.XDefaultRootWindow(display))

    def is_lit():
        time.sleep(0.002)
        image = ctypes.c_void_p(xlib.XGetImage(display, root, int(x), int(y), 1, 2, ctypes.c_ulong(0xFFFFFF), 2))
        red = max(xlib.XGetPixel(image, 0, row) >> 16 & 255 for row in (0, 1))
        xlib.XDestroyImage(image)
        return red > 128

    command = ["parec", "-d", "desk.monitor", f"--rate={RATE}", "--channels=1", "--latency-msec=4"]
    with subprocess.Popen(command, stdout=subprocess.PIPE, bufsize=0) as sink:
        seen = []
        watcher = threading.Thread(target=lambda: seen.extend(onsets(is_lit, seconds)))
        watcher.start()
        heard = onsets(lambda: np.abs(np.frombuffer(sink.stdout.read(4096), "<i2")).max() > 3000, seconds)
        watcher.join()
        sink.terminate()
    late = np.array([1000 * min(heard - each, key=abs) for each in seen[1:-1]] if len(heard) else [])
    print("        heard after seen, ms:", *(f"{ms:.0f}" for ms in late))
    return len(late) > 5 and abs(np.median(late)) <= 30


if __name__ == "__main__":
    sys.exit(not {"tone": tone, "gaps": gaps, "click": click}[sys.argv[1]](*sys.argv[2:]))
