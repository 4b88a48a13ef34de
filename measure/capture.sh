# measures capture: a film played and recorded as MPEG-4, beside mpv playing while ffmpeg encodes (./bench capture [runs])
exec python3 -B "$top/measure/capture.py" "$top/build/release/bin/vantorel" "$@"
