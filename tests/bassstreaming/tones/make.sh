#!/bin/bash
# Makes the files beside it: 1 kHz at half of full scale. An Ogg file is two chained streams, each with its own title.
cd "$(dirname "$0")"
tone() { ffmpeg -v error -f lavfi -i "aevalsrc=0.5*sin(2*PI*1000*t):s=$1:d=$2" "${@:3}" -; }
chain() { for title in One Two; do tone "$1" 0.5 "${@:2}" -metadata ARTIST=Zoë -metadata Title=$title -f ogg; done; }
tone 44100 1 -c:a libmp3lame -b:a 64k -write_xing 0 -id3v2_version 0 -f mp3 > tone.mp3
tone 48000 1 -c:a mp2 -b:a 64k -f mp2 > tone.mp2
tone 32000 1 -c:a aac -b:a 48k -f adts > tone.aac
ffmpeg -v error -y -i tone.aac -c copy -movflags +faststart tone.m4a
tone 8000 1 -c:a flac -sample_fmt s16 -f flac > tone.flac
chain 44100 -c:a libvorbis > vorbis.ogg
# Liquidsoap may end a title with an empty packet, as ffmpeg never does.
title() { echo "once(single('annotate:artist=\"Zoë\",title=\"$1\":synth:shape=sine,frequency=1000,duration=0.6'))"; }
liquidsoap "output.file(%opus(bitrate=96), 'opus.ogg', fallible=true, on_stop=shutdown,
    amplify(0.5, sequence([$(title One), $(title Two)])))"
chain 8000 -c:a flac -sample_fmt s32 > flac.ogg
