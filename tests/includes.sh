#!/usr/bin/env bash
# A room uses the rooms above it, never those below: names every include that points down the list.
# The list is that of the build, so no room escapes it. A folder "show" is a program that stands on the rooms.
cd "$(dirname "$0")/.." || exit 1
read -ra rooms < <(sed -n 's/^add_subdirectory(\(.*\))$/\1/p' CMakeLists.txt | xargs)

wrong=0
for i in "${!rooms[@]}"; do
    below=$(tr ' ' '|' <<<"${rooms[*]:i+1} tests")
    grep -rnE "^#include \"(${below#|})/" --include='*.h' --include='*.cpp' --exclude-dir=show "${rooms[i]}" && wrong=1
done
exit $wrong
