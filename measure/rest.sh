# measures rest: how often a player wakes the machine while nothing moves, beside mpv (./bench rest [seconds])
exec python3 -B "$top/measure/rest.py" "${PLAYER:-$top/build/release/bin/vantorel}" "$@"
