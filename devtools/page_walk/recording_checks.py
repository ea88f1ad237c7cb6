"""The measurements of recording.sh: joined FOLDER LEAST_SECONDS, or bessel FILE."""
import glob
import subprocess
import sys

import numpy as np
from scipy.signal import resample_poly


def decode(command, data=None):
    return np.frombuffer(subprocess.run(command, input=data, capture_output=True, check=True).stdout, np.float32)


def joined(folder, least_seconds):
    """Two samples of a sine foretell the third; a lost or repeated sample breaks that by 13 % of the amplitude."""
    good = True
    for extension in ("flac", "wav", "mp3"):
        files = sorted(glob.glob(f"{folder}/*/*.{extension}"))
        if extension == "mp3":
            stream = b"".join(open(name, "rb").read() for name in files)
            tone = decode(["mpg123", "-q", "-0", "-e", "f32", "-s", "-"], stream)
        else:
            tone = decode(["sox", *files, "-t", "f32", "-", "remix", "1"])
        inner = tone[4800:-4800]
        error = inner[2:] + inner[:-2] - 2 * np.cos(2 * np.pi * 997 / 48000) * inner[1:-1]
        seconds, step = len(tone) / 48000, abs(error).max() / abs(inner).max()
        print(f"        {len(files)} {extension}: {seconds:.2f} s, largest step {step:.2%}")
        good &= seconds >= float(least_seconds) and step < 0.01
    return good


def bessel(name):
    """The test tones' level stands for 75 kHz."""
    tone = decode(["sox", name, "-t", "f32", "-"])[-192000:] / (32000 / 32768)
    fine = resample_poly(tone - tone.mean(), 16, 1, window=("kaiser", 14))[16000:-16000].astype(float)
    signal = np.exp(2j * np.pi * 75000 / (16 * 192000) * np.cumsum(fine - np.average(fine, weights=np.hanning(len(fine)))))
    window = np.blackman(len(signal))
    spectrum = abs(np.fft.fft(signal * window)) / window.sum()
    carrier = 20 * np.log10(np.roll(spectrum, 100)[:200].max())
    print(f"        carrier {carrier:.1f} dB")
    return carrier < -50


sys.exit(not {"joined": joined, "bessel": bessel}[sys.argv[1]](*sys.argv[2:]))
