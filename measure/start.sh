# measures start: from the start of the player to its finished window, beside an empty Qt window (./bench start [runs])
exec python3 -B "$top/measure/start.py" "${PLAYER:-$top/build/release/bin/vantorel}" "$@"
