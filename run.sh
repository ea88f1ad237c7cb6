#!/usr/bin/env bash
# Builds the engine and its remote GUI and starts them: ./run.sh --help
set -euo pipefail

usage() {
    cat <<'TEXT'
./run.sh [PROGRAMME] [options]

Plays a programme through the engine and makes an FM composite of it: stereo, pilot and RDS.
PROGRAMME is a WAV, FLAC or MP3 file, which goes round. Without one it is a short demo.
Where there is a display, the remote GUI Farview opens on it. To hear the result, go to
"Client Audio" there, choose "Processed Output" and switch on "Listen".

  --record FILE.wav   writes the composite, as it would go to the transmitter (192 kHz)
  --listen FILE.wav   writes the processed programme
                      When the engine restarts its audio, both go on in new files beside these
  --home FOLDER       where settings and logs are kept (default: Corvex in your data folder)
  --seconds N         stops after N seconds
  --no-gui            opens no window
  --device NAME       uses this sound card, its inputs and outputs: a name of the list that a
                      wrong one brings up, or any ALSA device, such as hw:1
  --composite N       with --device: output N carries the composite, from now on; 0 undoes
                      that. At first outputs 1 and 2 carry the processed programme, 3 the
                      composite. Stereo and RDS need a card that runs at 192 or 176.4 kHz
TEXT
}
fail() {
    echo "$1" >&2
    exit 1
}

programme='' record='' listen='' seconds='' device='' composite='' display=${DISPLAY:-}
export HOME=${HOME:-~} # services have none
home=${XDG_DATA_HOME:-$HOME/.local/share}/Corvex
while [ $# -gt 0 ]; do
    case $1 in
        -h | --help) usage; exit ;;
        --no-gui) display='' ;;
        --record | --listen | --home | --seconds | --device | --composite)
            [[ ${2:--} != -* ]] || fail "$1 needs a value; ./run.sh --help tells more."
            declare "${1#--}=$2"
            shift ;;
        -*) fail "Unknown option $1; ./run.sh --help lists them all." ;;
        *)
            [ -z "$programme" ] || fail "One programme at a time: $programme or $1?"
            programme=$1 ;;
    esac
    shift
done
[[ $seconds =~ ^([1-9][0-9]*)?$ ]] || fail "--seconds needs a whole number above 0, not $seconds."
[[ $composite =~ ^(0|[1-9][0-9]{0,2})?$ ]] || fail "--composite needs the number of an output, not $composite."
[ -z "$composite" ] || [ -n "$device" ] || fail '--composite goes with --device; --record writes it to a file.'
[[ $device =~ ^(|Simulated\ Audio|.*\ \(.*\))$ ]] || device="ALSA ($device)"
[ -z "$programme" ] || [ -r "$programme" ] || fail "There is no file $programme."
[ -z "$device" ] || [ -z "$programme$record$listen" ] ||
    fail "With --device the sound card plays and listens; files go without it."
mkdir -p "$home" 2>/dev/null || fail "The folder $home cannot be made."
home=$(realpath -- "$home")
{ [ -w "$home" ] && : >>"$home/run.lock"; } 2>/dev/null ||
    fail "Settings and logs cannot be written in $home; --home names another folder."
exec 9>"$home/run.lock" # held until the engine ends
flock -n 9 || fail "An engine is running in $home already; --home starts another one elsewhere."
for file in "$record" "$listen"; do
    [ -z "$file" ] || { : >>"$file"; } 2>/dev/null || fail "$file cannot be written."
done
if [ "$record" -ef "$programme" ] || [ "$listen" -ef "$programme" ] || [ "$record" -ef "$listen" ]; then
    fail 'Each file needs a name of its own, or one would overwrite the other.'
fi
for name in programme record listen; do
    [ -z "${!name}" ] || declare "$name=$(realpath -- "${!name}")"
done

# The engine's texts are Windows-1252, so it reaches a folder with other characters in its path through this script's
# handle of it. The folder's name begins the names of the settings files.
place=$home name=$(basename -- "$home")
if LC_ALL=C grep -q '[^ -~]\|[\"]' <<<"$home"; then
    exec 8<"$home"
    place=/proc/$$/fd/8 name=$(LC_ALL=C tr -cs 'A-Za-z0-9 .\n-' _ <<<"$name")
fi

cd "$(dirname "$0")"
. cmake/install-packages.sh
install_packages cmake/packages-build.txt
engine=build/product/src/corvex/Corvex helper=build/product/devtools/run_helper/run_helper
gui=build/product/src/farview/Farview
if [ -x $engine ] && [ -x $gui ]; then
    echo 'Building what has changed, if anything has.'
    log=$(cmake --build --preset product --target Corvex Farview run_helper 2>&1) ||
        fail "$log"$'\n''If this folder was moved, or built by root, delete its folder build and start again.'
else
    echo 'Building the engine and its GUI. The first time takes some two minutes.'
    cmake --preset product >/dev/null
    cmake --build --preset product --target Corvex Farview run_helper
fi

# The simulated sound device finds its files in the home folder, by links: theirs may have any name.
if [ -z "$device" ]; then
    playing=${programme:-'a demo (name a WAV, FLAC or MP3 file to play your own)'}
    if [ -z "$programme" ]; then
        programme=$home/demo.wav
        if [ ! -f "$programme" ]; then
            $helper demo "$place/demo.new" # a full disk must not leave half a demo
            mv "$home/demo.new" "$programme"
        fi
    fi
    ln -sfn "$programme" "$home/programme"
    channels=$($helper channels "$place/programme")
    {
        echo '[Simulated Audio]'
        echo "in0=programme:0"
        echo "in1=programme:$((channels > 1))"
        # Emptied here, and kept by the engine when it starts its audio again.
        if [ -n "$record" ]; then
            : >"$record"
            ln -sfn "$record" "$home/composite"
            printf 'record0=composite\nrecord0_channels=2\nrecord0_keep=1\n'
        fi
        if [ -n "$listen" ]; then
            : >"$listen"
            ln -sfn "$listen" "$home/processed"
            printf 'record1=processed\nrecord1_channels=0 1\nrecord1_keep=1\n'
        fi
    } >"$home/simulated_audio.ini"
else
    outputs=$($helper device "$device")
    [ "${composite:-0}" -le "$outputs" ] || fail "$device has $outputs outputs; there is no output $composite."
    playing="the inputs of $device"
fi
# A new system has its RDS on; from then on it is as the operator leaves it.
settings="$home/$name - Processing.ini"
[ -f "$settings" ] || printf '[CVX: rds]\nrds_enable=1\n' >"$settings"

echo "Playing: $playing"
[ -z "$record" ] || echo "Composite: $record"
[ -z "$listen" ] || echo "Processed programme: $listen"
[ -n "$device" ] || [ -z "$display" ] ||
    echo 'To hear it: click "Client Audio" in the window, then "Processed Output" and "Listen"'
[ -n "$device$record$listen" ] || echo 'To keep what comes out: --listen FILE.wav, --record FILE.wav'
[ -z "$device" ] || [ -n "$composite" ] || echo 'To put the composite on another output: --composite N'
echo "Settings and logs: $home"
[ -n "$display" ] ||
    printf 'Remote GUI: %q host=127.0.0.1 port=N, with the port of "Remote control" below\n' "$PWD/$gui"
echo "Stop: Ctrl+C${seconds:+, or wait $seconds s}"

# Faster FFT plans for the next start; measured once.
nice $engine -measure_fft_plans >/dev/null 2>&1 9>&- &

run=($engine run "ini_base=$place/$name" "device=${device:-Simulated Audio}")
run+=("lock_name=Corvex-$(cksum <<<"$home" | tr ' ' -)") # engines in different folders run side by side
[ -z "$display" ] || run+=("gui=/proc/$$/cwd/$gui") # whatever characters the folder's name has
[ -z "$composite" ] || run+=("composite_output=$composite")
[ -z "$seconds" ] || run=(timeout --foreground --preserve-status "$seconds" "${run[@]}")
exec "${run[@]}"
