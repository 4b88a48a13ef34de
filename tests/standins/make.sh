#!/bin/sh
# make.sh FOLDER: devices to try the player with, for STANDIN_DEVICES. A camera flashes and a card is seen on channels 7
# and 11. The tuner receives two multiplexes: "One" and "Two", and "Three", on the same places for each kind of network.
set -e
mkdir -p "$1/video0" "$1/video1" "$1/adapter0"
cd "$1"

# COLOUR FILE: a second in which a bar goes through the picture
pictures() {
    ffmpeg -v error -y -f lavfi -i "color=$1:s=320x240:r=25:d=1" -f lavfi -i "color=white:s=20x240:r=25:d=1" \
        -filter_complex "[0][1]overlay=x=t*300" -pix_fmt yuyv422 -f rawvideo "$2"
}

cat >video0/device.txt <<END
name Stand-in TV card
pictures YUYV 320 240 25
input tuner Television
input composite Composite
standard NTSC_M
standard PAL_B
END
# "HELLO" is loaded and then shown, each code twice, with odd parity; the rest of the two seconds nothing comes.
{
    printf '\224\040\224\040\310\105\114\114\117\200\224\057\224\057'
    for pair in $(seq 43); do printf '\200\200'; done
} >video0/captions.608
pictures red video0/175250.yuv # channels 7 and 11 of North America
pictures green video0/199250.yuv
pictures blue video0/input1.yuv

cat >video1/device.txt <<END
name Stand-in camera
pictures YUYV 320 240 25
END
ffmpeg -v error -y -f lavfi -i "color=white:s=320x240:r=25:d=0.2" -f lavfi -i "color=black:s=320x240:r=25:d=0.8" \
    -filter_complex "[0][1]concat" -pix_fmt yuyv422 -f rawvideo video1/input0.yuv

cat >adapter0/device.txt <<END
name Stand-in tuner
system ATSC
system DVBC
system DVBS
system DVBS2
system DVBT
END
seconds=8
picture() { echo "-f lavfi -i color=$1:s=${2}:r=25:d=$seconds"; }
tone() { echo "-f lavfi -i sine=$1:r=48000:d=$seconds"; }
ffmpeg -v error -y $(picture red 352x288) $(tone 400) $(picture lime 640x360) $(tone 800) \
    -map 0 -map 1 -map 2 -map 3 -c:v:0 mpeg2video -b:v:0 1M -c:a:0 mp2 -c:v:1 libx264 -preset ultrafast -b:v:1 1M -g 12 -bf 2 -c:a:1 ac3 \
    -program title=One:program_num=1:st=0:st=1 -program title=Two:program_num=2:st=2:st=3 \
    -muxrate 4M -f mpegts adapter0/first.ts
ffmpeg -v error -y $(picture blue 720x480) $(tone 1250) -c:v mpeg2video -b:v 1M -c:a ac3 \
    -program title=Three:program_num=3:st=0:st=1 -muxrate 3M -f mpegts adapter0/second.ts
for frequency in 63028615 121000000 506000000 11362000H; do ln -sf first.ts adapter0/$frequency.ts; done
for frequency in 69028615 169000000 522000000 11523000H; do ln -sf second.ts adapter0/$frequency.ts; done
