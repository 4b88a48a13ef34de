# Sourced by run, test, fuzz and bench: installs what packages.txt lists for them, and builds.

top=$(cd "$(dirname "${BASH_SOURCE[0]}")/.." && pwd)

# need SECTION...: installs the packages of these sections that are missing. False: not all of them could be.
# A server that doesn't answer is asked again, unless "hurry" is set.
need() {
    local wanted missing fitting='' root=()
    hash apt-get 2>/dev/null || return 0 # CMake names what is missing
    wanted=$(awk -v sections=" $* " '/^\[/ { on = index(sections, " " substr($0, 2, length($0) - 2) " ") } /^[a-z]/ && on' "$top/packages.txt")
    missing=$(dpkg-query -W -f '${db:Status-Abbrev} ${Package}\n' | awk '
        NR == FNR { if ($1 == "ii") there[$2]; next }
        /\?$/ || $1 in there || $3 in there { next }
        { print $1 }' - <(echo "$wanted"))
    [ -n "$missing" ] || return 0
    [ "$(id -u)" = 0 ] || root=(sudo)
    echo "Looking for what can be installed beside your programs." >&2
    # Without any lists, as in a new container, apt can't tell what it would remove.
    # "apt-cache show" takes g++ for a pattern there, and finds installed packages.
    [ -n "$(apt-cache madison $missing 2>/dev/null)" ] || "${root[@]}" apt-get -qq update >/dev/null 2>&1
    fit $missing
    [ -n "$fitting" ] || return 0

    [ "$(id -u)" = 0 ] || hash sudo 2>/dev/null ||
        { echo "These packages are missing, and installing them needs root:$fitting" >&2; return 1; }
    echo "Installing:$fitting" >&2
    # A source of packages that can't be reached matters only if one of these is missing then.
    follow "Installing" "${root[@]}" env DEBIAN_FRONTEND=noninteractive retries=${hurry:+0} some="$(sed -n 's/ ?$//p' <<<"$wanted")" sh -c '
        apt="apt-get -qq -o Acquire::Retries=${retries:-3}"
        $apt -o APT::Update::Error-Mode=any update
        for package in $some; do
            ! apt-cache show "$package" >/dev/null 2>&1 || set -- "$@" "$package"
        done
        $apt -o APT::Status-Fd=1 install -y --no-remove --no-auto-remove --no-install-recommends "$@"' - $fitting ||
        { echo "Not all of these packages could be installed." >&2; return 1; }
}

# fit PACKAGE...: adds to "fitting" what can be installed without removing anything, and names the others.
fit() {
    local rivals
    rivals=$(apt-get -s install --no-auto-remove --no-install-recommends $fitting "$@" 2>/dev/null | sed -nE 's/^(Remv|Purg) ([^ ]+).*/\2/p')
    if [ -z "$rivals" ]; then
        fitting+=" $*"
    elif [ $# = 1 ]; then
        echo "$1 is left out, as it would remove" $rivals". If that may go: sudo apt-get install $1" >&2
    else
        fit "${@:$#/2+1}" # the later first: libfluidsynth-dev alone would take the other libjack
        fit "${@:1:$#/2}"
    fi
}

# sound_server: finds one for the tests. It is only unpacked, as installing it would remove that of most desktops.
sound_server() {
    local folder=$top/build/pulseaudio
    export PATH=$PATH:$folder LD_LIBRARY_PATH=${LD_LIBRARY_PATH:+$LD_LIBRARY_PATH:}$folder
    ! hash apt-get 2>/dev/null || pulseaudio --version >/dev/null 2>&1 ||
        follow "Unpacking" sh -c 'rm -rf "$0" && mkdir -p "$0/lists/partial" && cd "$0" && own="-oDir::State::Lists=$0/lists" &&
            { apt-get download pulseaudio || { apt-get "$own" update && apt-get "$own" download pulseaudio; }; } &&
            dpkg --fsys-tarfile pulseaudio_*.deb | tar -x --wildcards --transform "s,.*/,," "*.so" ./usr/bin/pulseaudio &&
            rm -r pulseaudio_*.deb lists' "$folder"
}

# build PRESET TARGET...: configures a new folder, or one that was moved, then builds. Quiet when there is nothing to do.
# With "strict" set, warnings are errors in a new folder.
build() {
    local folder="$top/build/$1" source jobs
    source=$(sed -n 's/^CMAKE_HOME_DIRECTORY:INTERNAL=//p' "$folder/CMakeCache.txt" 2>/dev/null)
    # A compiler takes up to 700 MB.
    jobs=$(awk -v cores="$(nproc)" '/^MemAvailable:/ { most = int($2 / 700000); print most < 1 ? 1 : most < cores ? most : cores }' /proc/meminfo)
    [ "${source:-$top}" -ef "$top" ] || rm -rf "$folder"/{build.ninja,CMakeCache.txt,CMakeFiles}
    [ -f "$folder/build.ninja" ] || follow "Configuring" cmake -S "$top" --preset "$1" ${strict:+-DSTRICT=ON} || exit 1
    follow "Building" cmake --build "$folder" --parallel "${JOBS:-$jobs}" --target "${@:2}" || exit 1
}

# follow LABEL COMMAND...: shows how far the command is instead of all that it says, and why it failed if it does.
follow() {
    local log status
    log=$(mktemp) || exit 1
    trap 'echo "Interrupted. The next start goes on from here." >&2; rm -f "$log"; exit 130' INT
    "${@:2}" </dev/null 2>&1 | tee -i "$log" | percents "$1" >&2
    status=${PIPESTATUS[0]}
    trap - INT
    [ "$status" = 0 ] || sed -nE '/^(FAILED|CMake Error|ninja: error)/,$p; /^E:/p' "$log" | head -n 60 >&2
    [ "$2 $status" != "sudo 1" ] || cat "$log" >&2 # it refused, and says why in the person's language
    [ "$status" != 127 ] || echo "$2 is missing." >&2
    rm -f "$log"
    return "$status"
}

# percents LABEL: reads what ninja and apt say of their progress. On a terminal one line counts, elsewhere each tenth is
# a line.
percents() {
    local line percent shown=0 step=10 end='\n'
    [ -t 2 ] && step=1 end='\r'
    trap '' INT
    while IFS= read -r line; do
        if [[ $line =~ ^\[([0-9]+)/([0-9]+)\]\ [BL] ]]; then # has built or linked so many
            percent=$((100 * BASH_REMATCH[1] / BASH_REMATCH[2]))
        elif [[ $line =~ ^(dl|pm)status:[^:]*:([0-9]+) ]]; then # has downloaded, then installed so much
            percent=$((BASH_REMATCH[2] / 2))
            [ "${BASH_REMATCH[1]}" = dl ] || percent=$((percent + 50))
        else
            continue
        fi
        if [ $((percent - shown)) -ge $step ]; then
            shown=$percent
            printf "%s: %d %%$end" "$1" "$shown"
        fi
    done
    [ $step = 10 ] || printf '\e[K'
}
