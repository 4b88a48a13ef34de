# measures keys: from a key to the changed picture, beside mpv, and to the open menu (./bench keys [presses])
exec python3 -B "$top/measure/keys.py" "${PLAYER:-$top/build/release/bin/vantorel}" "$@"
