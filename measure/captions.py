"""Plays one film in full screen with the built program and with mpv: bare, with SubRip, with a moving script, and with
the pictures of a Blu-ray."""
import os, statistics, subprocess, sys, time

import pgs
from desk import Desk, end
from play import SECONDS, Screen, film, processor_seconds

SCRIPT = """[Script Info]
ScriptType: v4.00+
PlayResX: 1920
PlayResY: 1080

[V4+ Styles]
Format: Name, Fontname, Fontsize, PrimaryColour, SecondaryColour, OutlineColour, BackColour, Bold, Outline, Shadow, Alignment, MarginV
Style: Default,Noto Sans,80,&H00FFFFFF,&H0000FFFF,&H00000000,&H80000000,-1,4,2,2,40

[Events]
Format: Layer, Start, End, Style, Text
"""


def subrip():
    return "".join(f"{at // 2 + 1}\n00:00:{at:02},000 --> 00:00:{at + 1:02},900\nThe caption of second {at}\n{at}초에 나오는 두 번째 줄\n\n"
                   for at in range(0, SECONDS, 2))


def script():
    events = ["{\\move(200,200,1700,260)\\t(\\frz10)}A sign that moves", "{\\kf50}Sung {\\kf50}word {\\kf50}by {\\kf50}word"]
    return SCRIPT + "".join(f"Dialogue: 0,0:00:{at:02}.00,0:00:{at + 2:02}.00,Default,{text} {at}\n"
                            for at in range(0, SECONDS, 2) for text in events)


def with_pictures(source, film):
    lines = film + ".sup"
    pgs.write(lines, [(at, at + 1.9, f"The caption of second {at}") for at in range(0, SECONDS, 2)])
    subprocess.run(["ffmpeg", "-v", "error", "-i", source, "-i", lines, "-map", "0", "-map", "1", "-c", "copy", film], check=True)
    os.remove(lines)


def play(command, desk, screen, full_screen_key):
    player = desk.start(*command)
    first = screen.wait_for(lambda level: level is not None, 15)
    if first:
        if full_screen_key: subprocess.run(["xdotool", "key", full_screen_key], env=desk.env, check=False)
        time.sleep(first + SECONDS - 0.5 - time.monotonic())
    used = processor_seconds(player.pid) if first else float("nan")
    end(player)
    return used


def main(desk):
    program, runs = sys.argv[1], int(sys.argv[2]) if len(sys.argv) > 2 else 1
    clips = os.path.join(os.path.dirname(program), "..", "measure-films")
    os.makedirs(clips, exist_ok=True)
    source, screen = os.path.abspath(film(clips, "1080p30 H.264")), Screen(desk.display)
    peer = ["mpv", "--no-config", "--no-terminal", "--vo=x11", "--ao=pulse", "--hwdec=no", "--fs"]
    print(f"{'processor, s':<16}{'ours':>10}{'mpv':>10}{'ours/mpv':>10}")
    for name, extension, text in [("bare", "", ""), ("SubRip", ".srt", subrip()), ("moving ASS", ".ass", script()), ("PGS", "", "")]:
        base = os.path.join(desk.folder, name, name) # a folder each, so that nothing else is found or played next
        os.makedirs(os.path.dirname(base))
        if name == "PGS": with_pictures(source, base + ".mkv")
        else: os.symlink(source, base + ".mkv")
        if text: open(base + extension, "w", encoding="utf-8").write(text)
        pairs = [(play([program, base + ".mkv"], desk, screen, "Return"), play(peer + [base + ".mkv"], desk, screen, None))
                 for _ in range(runs)]
        ours, theirs = map(statistics.median, zip(*pairs))
        print(f"{name:<16}{ours:10.2f}{theirs:10.2f}{ours / theirs:10.2f}", flush=True)


if __name__ == "__main__":
    with Desk() as desk:
        main(desk)
