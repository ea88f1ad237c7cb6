#!/bin/bash
# Plays a real Icecast server through the engine: every codec over http and https, then the death and return of the
# primary server. Takes three minutes.
#     prove.sh BUILD ICECAST     ICECAST is a folder made by: apt-get download icecast2; dpkg -x icecast2*.deb ICECAST
# Needs ffmpeg, openssl and curl.
build=$1 icecast=$(realpath "$2") pictures=${PICTURES:-.}
. "$(dirname "$0")/../page_walk/bench.sh"

export SSL_CERT_DIR=$work/certs
mkdir "$SSL_CERT_DIR"
openssl req -x509 -newkey rsa:2048 -nodes -subj /CN=localhost -addext subjectAltName=DNS:localhost \
    -keyout "$work/key.pem" -out "$SSL_CERT_DIR/cert.pem" 2> /dev/null
cat "$SSL_CERT_DIR/cert.pem" >> "$work/key.pem"
openssl rehash "$SSL_CERT_DIR"

start_server() {  # PORT [TLS PORT]; sets $server
    cat > "$work/$1.xml" << END
<icecast><limits><sources>8</sources></limits><authentication><source-password>pw</source-password></authentication>
<listen-socket><port>$1</port></listen-socket>${2:+<listen-socket><port>$2</port><ssl>1</ssl></listen-socket>}
<paths><logdir>$work</logdir><webroot>$icecast/etc/icecast2/web</webroot>
<adminroot>$icecast/etc/icecast2/admin</adminroot><ssl-certificate>$work/key.pem</ssl-certificate></paths></icecast>
END
    unshare -U --map-user=1000 --map-group=1000 "$icecast/usr/bin/icecast2" -c "$work/$1.xml" &> /dev/null &
    server=$!
    eventually curl -so /dev/null "http://127.0.0.1:$1/"
}
start_source() {  # PORT/MOUNT HZ CONTENT-TYPE OPTIONS...
    ffmpeg -nostdin -v quiet -re -f lavfi -i "sine=$2" -ac 2 -content_type "$3" "${@:4}" -method PUT -chunked_post 0 \
        -auth_type basic -headers $'Ice-Name: Bench\r\nIce-Bitrate: 128\r\n' "http://source:pw@127.0.0.1:$1" &
}
start_mp3() { start_source "$1/mp3" "$2" audio/mpeg -b:a 128k -f mp3; }
put() { value "CVX/io/$1=$2" > /dev/null; }
on_air() { [ "$(value CVX/io/status_input)" = "$1" ]; }
shows() { curl -s "http://127.0.0.1:7380/parameter/CVX/io/strm_recv_status$1" | grep -q "$2"; }

start_server 8001
start_mp3 8001 1500
start_server 8000 8002
start_mp3 8000 1000
song=(-metadata artist=Band -metadata title=Song -f ogg)
start_source 8000/aac 1000 audio/aac -b:a 128k -f adts
start_source 8000/vorbis 1000 application/ogg -c:a libvorbis "${song[@]}"
start_source 8000/opus 1000 application/ogg -c:a libopus "${song[@]}"
start_source 8000/flac 1000 application/ogg -c:a flac "${song[@]}"
sleep 5
for mount in mp3 aac; do
    curl -so /dev/null -u source:pw "http://127.0.0.1:8000/admin/metadata?mount=/$mount&mode=updinfo&song=Band+-+Song"
done

ffmpeg -v quiet -f lavfi -i anullsrc=r=48000:cl=stereo -t 1 "$work/silence.wav"
PROGRAMME=$work/silence.wav RECORD=$work/air.wav start_engine
put input_silence_time Off
for url in http://127.0.0.1:8000/{mp3,aac,vorbis} https://me:secret@localhost:8002/{opus,flac,mp3.m3u,mp3}; do
    put strm_recv_url "$url"
    put strm_recv_enable 1
    start=$SECONDS
    check "$url plays" eventually on_air "Primary Stream"
    check "  with its title, after $((SECONDS - start)) s" eventually shows 3 "Band - Song"
    put strm_recv_enable 0
    eventually on_air "Input 1"
done

put strm_recv_url_s2 "http://127.0.0.1:8001/gone%20http://127.0.0.1:8001/mp3"
put strm_recv_enable_s2 Standby
check "the standby stream is tested" eventually shows 2_s2 "2. Bench (XSPF)"
put strm_recv_enable 1
eventually on_air "Primary Stream"
sleep 2
eventually shows 0_s2 Standby  # it has covered the start of the primary one
check "the bit rate is shown" shows 1 "Type: MP3, 128 kbps"
kill -9 $server
check "the secondary takes over" eventually on_air "Secondary Stream"
start_server 8000 8002
start_mp3 8000 1000
check "the primary returns" eventually on_air "Primary Stream"
check "the secondary stands by again" eventually shows 0_s2 Standby
kill $engine
wait $engine

check "no password in any log" test -z "$(grep -rl secret "$work" --include='*.log' --include='*.txt' --exclude=access.log)"
find "$work" -ipath '*StreamRecv*' -type f -exec cat {} +
echo "Silences on the air; the last must end before the last switching on:"
ffmpeg -i "$work/air.wav" -af lowpass=3000,lowpass=3000,silencedetect=-45dB:0.005 -f null - 2>&1 | grep -o 'silence_end.*\|Duration: [^,]*'
exit $failures
