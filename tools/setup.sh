# Sourced by run, test, fuzz and bench: installs what packages.txt lists for them, and builds.

top=$(cd "$(dirname "${BASH_SOURCE[0]}")/.." && pwd)

# need SECTION...: installs the packages of these sections that are missing.
need() {
    local wanted missing
    wanted=$(awk -v sections=" $* " '/^\[/ { on = index(sections, " " substr($0, 2, length($0) - 2) " ") } /^[a-z]/ && on' "$top/packages.txt")
    missing=$(comm -23 <(sort <<<"$wanted") <(dpkg-query -W -f '${db:Status-Abbrev} ${Package}\n' 2>/dev/null | sed -n 's/^ii  *//p' | sort -u))
    [ -n "$missing" ] || return 0

    local root=()
    if [ "$(id -u)" != 0 ]; then
        command -v sudo >/dev/null || { echo "These packages are missing, and installing them needs root: "$missing >&2; exit 1; }
        root=(sudo)
    fi
    echo "Installing:" $missing >&2
    if ! { "${root[@]}" apt-get -qq update && "${root[@]}" env DEBIAN_FRONTEND=noninteractive \
        apt-get -qq install -y --no-install-recommends $missing; } >"${TMPDIR:-/tmp}/vantorel-install.$$" 2>&1; then
        tail -n 5 "${TMPDIR:-/tmp}/vantorel-install.$$" >&2
        echo "These packages could not be installed: "$missing >&2
        exit 1
    fi
    rm -f "${TMPDIR:-/tmp}/vantorel-install.$$"
}

# build PRESET TARGET...: configures once, then builds. Quiet when there is nothing to do.
build() {
    local preset=$1 folder="$top/build/$1" log
    shift
    [ -f "$folder/build.ninja" ] || cmake -S "$top" --preset "$preset" >&2 || exit 1
    if [ -t 2 ]; then
        cmake --build "$folder" --target "$@" >&2 || exit 1
    else
        log=$(cmake --build "$folder" --target "$@" 2>&1) || { tail -n 60 <<<"$log" >&2; exit 1; }
    fi
}
