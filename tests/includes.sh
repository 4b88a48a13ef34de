#!/usr/bin/env bash
# A room uses the rooms above it, never those below: names every include that points down the list.
cd "$(dirname "$0")/.." || exit 1
rooms="platform/text platform/threads platform/graph platform/sound platform/gpu platform/filters platform/window
    core tags filterbase demux sources audio codecs subtitles video"
player="app engine skin commands playlist prefs capture" # these meet each other as they like

wrong=0
below="$rooms $player"
for room in $rooms; do
    below=${below#*"$room"}
    pattern=$(xargs <<<"$below" | tr ' ' '|')
    grep -rnE "^#include \"($pattern)/" --include='*.h' --include='*.cpp' "$room" 2>/dev/null && wrong=1
done
exit $wrong
