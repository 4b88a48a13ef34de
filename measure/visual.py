"""Plays a song with its spectrum at 640 x 480 and 30 pictures a second, in the built program and in mpv.

The pictures are counted from outside, by how often the screen changes, so that drawing less doesn't pass for being cheap.
"""
import mmap, os, statistics, subprocess, sys, time, zlib

from desk import Desk, end
from play import ours, processor_seconds

SECONDS = 20
SPECTRUM = "[aid1]asplit[ao][a];[a]showfreqs=s=640x480:r=30[vo]"
ROW = 1280 * 4
PANELS = 160 # the height of the default skin's strips for sound


def song(folder):
    path = os.path.join(folder, "song.mp3")
    subprocess.run(["ffmpeg", "-v", "error", "-f", "lavfi", "-i", f"anoisesrc=d={SECONDS + 10}:c=pink:a=0.9:r=44100",
                    "-ac", "2", "-b:a", "192k", path], check=True)
    return path


def changes_a_second(desk, seconds):
    """Of a band across the screen, in which both players have the tops of their bars."""
    with open(desk.pixels, "rb") as file, mmap.mmap(file.fileno(), 0, prot=mmap.PROT_READ) as pixels:
        changes, last, changed, until = 0, None, 0, time.monotonic() + seconds
        while (now := time.monotonic()) < until:
            seen = zlib.adler32(pixels[300 * ROW:480 * ROW])
            if seen != last and now - changed > 0.012: changes, changed = changes + 1, now # one picture may be seen in halves
            last = seen
            time.sleep(0.003)
    return changes / seconds


def play(command, desk, minimised=False):
    tool = lambda *words: subprocess.run(["xdotool", *words], env=desk.env, capture_output=True, text=True).stdout.strip()
    began = time.monotonic()
    player = desk.start(*command)
    while not (window := tool("search", "--onlyvisible", "--pid", str(player.pid)).partition("\n")[0]):
        if time.monotonic() - began > SECONDS / 2: sys.exit("The player shows no window.")
        time.sleep(0.1)
    time.sleep(1) # it takes its own size first
    if command[0] != "mpv": tool("windowmove", window, "320", "60", "windowsize", window, "640", str(480 + PANELS))
    if minimised: tool("windowminimize", window)
    time.sleep(1)
    if minimised and tool("search", "--onlyvisible", "--pid", str(player.pid)): sys.exit("The window wasn't minimised.")
    rate = changes_a_second(desk, 3)
    time.sleep(began + SECONDS - time.monotonic())
    found = {"processor, s": processor_seconds(player.pid), "pictures a second": rate}
    end(player)
    return found


def main(desk):
    program, runs = sys.argv[1], int(sys.argv[2]) if len(sys.argv) > 2 else 1
    path = song(desk.folder)
    shown = ours(program, desk.folder, "NotUseVisOnTray=int:0", "VisUseMode=int:0") + [path]
    peer = ["mpv", "--no-config", "--no-terminal", "--vo=x11", "--ao=pulse", f"--lavfi-complex={SPECTRUM}", path]
    variants = {"ours": (shown, False), "mpv": (peer, False), "minimised": (shown, True),
                "skin's bars": (ours(program, desk.folder) + [path], False)}
    results = {name: [] for name in variants}
    for _ in range(runs): # in turn, so that a busy machine is busy for all
        for name, (command, minimised) in variants.items():
            results[name].append(play(command, desk, minimised))
    order = ["skin's bars", "minimised", "ours", "mpv"]
    print(f"{'':<20}" + "".join(f"{name:>13}" for name in order) + f"{'ours/mpv':>10}")
    for what in ["processor, s", "pictures a second"]:
        median = {name: statistics.median(one[what] for one in found) for name, found in results.items()}
        print(f"{what:<20}" + "".join(f"{median[name]:13.2f}" for name in order) + f"{median['ours'] / median['mpv']:10.2f}")


if __name__ == "__main__":
    with Desk() as desk:
        main(desk)
