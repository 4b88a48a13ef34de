"""Counts how often the threads of the built program and of mpv wake up while nothing moves on the screen."""
import os, subprocess, sys, time

from desk import Desk, end

SETTLES = 6 # seconds; messages and the mouse have vanished by then
CLIPS = {   # name: how ffmpeg makes it
    "film.mkv": "-f lavfi -i testsrc2=s=640x360:r=30:d=60 -f lavfi -i sine=440:d=60 -preset ultrafast -c:a aac",
    "song.flac": "-f lavfi -i sine=440:d=60",
}
STATES = {  # name: what is open, and what a person does then
    "nothing open": [None],
    "a paused film": ["film.mkv", "key space"],
    "the same in full screen": ["film.mkv", "key f", "key space"],
    "the same, minimised": ["film.mkv", "key space", "getactivewindow windowminimize"],
    "a paused song": ["song.flac", "key space"],
}


def waits(pid):
    """How often each thread has gone to sleep, which is how often it was woken."""
    found = {}
    for thread in os.listdir(f"/proc/{pid}/task"):
        try:
            lines = dict(line.split(":\t", 1) for line in open(f"/proc/{pid}/task/{thread}/status") if ":\t" in line)
            found[thread] = int(lines["voluntary_ctxt_switches"])
        except OSError: pass # it has ended
    return found


def wakes_a_second(desk, command, clip, actions, seconds):
    player = desk.start(*command, *([os.path.join(desk.folder, clip)] if clip else []))
    time.sleep(3)
    for action in actions:
        subprocess.run(["xdotool", *action.split()], env=desk.env, check=True)
        time.sleep(0.7)
    time.sleep(SETTLES)
    before = waits(player.pid)
    time.sleep(seconds)
    after = waits(player.pid)
    end(player)
    return sum(count - before.get(thread, 0) for thread, count in after.items()) / seconds


def main(desk):
    program, seconds = sys.argv[1], float(sys.argv[2]) if len(sys.argv) > 2 else 10
    for name, recipe in CLIPS.items():
        subprocess.run(["ffmpeg", "-v", "error", *recipe.split(), os.path.join(desk.folder, name)], check=True)
    players = [[program], ["mpv", "--no-config", "--no-terminal", "--idle", "--force-window", "--vo=x11", "--hwdec=no"]]
    print(f"{'wake-ups a second':<30}{'ours':>8}{'mpv':>8}{'ours/mpv':>10}")
    for state, (clip, *actions) in STATES.items():
        ours, peer = (wakes_a_second(desk, command, clip, actions, seconds) for command in players)
        print(f"{state:<30}{ours:8.1f}{peer:8.1f}" + (f"{ours / peer:10.2f}" if peer else f"{'-':>10}"), flush=True)


if __name__ == "__main__":
    with Desk() as desk:
        main(desk)
