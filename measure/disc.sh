# measures disc: a title of a DVD played by the built program, beside mpv (./bench disc [runs])
exec python3 -B "$top/measure/disc.py" "$top/build/release/bin/vantorel" "$@"
