# measures visual: a song with its spectrum, beside mpv (./bench visual [runs])
exec python3 -B "$top/measure/visual.py" "$top/build/release/bin/vantorel" "$@"
