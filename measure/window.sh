# measures window: from the key to a full-screen picture, and pictures lost during a drag, beside mpv (./bench window [runs])
exec python3 -B "$top/measure/window.py" "${PLAYER:-$top/build/release/bin/vantorel}" "$@"
