#!/usr/bin/env bash
# measures start: from the start of the player to its window, beside an empty Qt window, in milliseconds
#
# Runs on a screen of its own. The last row is a second start that hands its work over to the first and ends.
set -eu

top=$(cd "$(dirname "$0")/.." && pwd)
player=${PLAYER:-$top/build/release/bin/vantorel}
runs=${1:-9}

folder=$(mktemp -d)
export HOME=$folder XDG_CONFIG_HOME=$folder/config DISPLAY=:$((RANDOM % 9000 + 1000)) LC_ALL=C.UTF-8
children=()
trap 'kill "${children[@]}" 2>/dev/null; wait; rm -rf "$folder"' EXIT

cat >"$folder/empty.cpp" <<'CODE'
#include <QApplication>
#include <QWidget>
int main(int argc, char** argv)
{
    QApplication application(argc, argv);
    QWidget window;
    window.resize(960, 628);
    window.show();
    return application.exec();
}
CODE
qt=/usr/include/$(c++ -print-multiarch)/qt6
c++ -std=c++17 -O2 -fPIC -I"$qt" -I"$qt/QtCore" -I"$qt/QtGui" -I"$qt/QtWidgets" "$folder/empty.cpp" \
    -o "$folder/empty" -lQt6Widgets -lQt6Gui -lQt6Core

Xvfb "$DISPLAY" -screen 0 1280x720x24 -nolisten tcp 2>/dev/null &
children+=($!)
until xdotool getmouselocation >/dev/null 2>&1; do sleep 0.1; done
openbox >/dev/null 2>&1 &
children+=($!)
sleep 1

now() { echo $(($(date +%s%N) / 10000)); } # hundredths of a millisecond

# window PROGRAM: until it is on the screen. Leaves the program running as $program.
window() {
    local start
    start=$(now)
    "$1" >/dev/null 2>&1 &
    program=$!
    until [ -n "$(xdotool search --onlyvisible --pid $program 2>/dev/null)" ]; do
        kill -0 $program
    done
    echo $(($(now) - start)) >>"$folder/$2.times"
}
end() {
    sleep 0.3
    kill $program
    wait $program || true
}
median() { sort -n "$folder/$1.times" | awk '{ all[NR] = $1 } END { print all[int((NR + 1) / 2)] / 100 }'; }

for ((i = 0; i <= runs; i++)); do
    window "$folder/empty" empty
    end
    window "$player" ours
    end
    [ $i -gt 0 ] || rm "$folder"/*.times # the first of each reads the disk
done

window "$player" unused
for ((i = 0; i < runs; i++)); do
    start=$(now)
    "$player" /ADD
    echo $(($(now) - start)) >>"$folder/second.times"
done
end

row() { awk -v what="$1" -v ours="$2" -v peers="$3" 'BEGIN { printf "%-44s %12.2f %12.2f %8.2f\n", what, ours, peers, ours / peers }'; }
printf '%-44s %12s %12s %8s\n' ms ours "empty window" ratio
row "from the start to the window" "$(median ours)" "$(median empty)"
row "a second start, handed over" "$(median second)" "$(median empty)"
