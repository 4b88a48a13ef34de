# measures captions: processor time for a film with subtitles in full screen, beside mpv (./bench captions [runs])
exec python3 -B "$top/measure/captions.py" "$top/build/release/bin/vantorel" "$@"
