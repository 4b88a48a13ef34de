# measures play: films played by the built program, beside mpv and ffplay (./bench play [runs])
exec python3 -B "$top/measure/play.py" "$top/build/release/bin/vantorel" "$@"
