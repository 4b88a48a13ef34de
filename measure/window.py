"""Sends the built program and mpv to full screen and drags their windows, and watches the screen from outside.

The whole film changes its brightness with every picture, so any of its pixels tells which picture is seen.
"""
import ctypes, math, os, statistics, subprocess, sys, time

from desk import Desk, end
from play import LEVELS, Screen

DRAG = 5           # seconds
MIDDLE = 560, 300  # stays on the film in both windows, wherever the drag takes them
CORNER = 1200, 500 # beside the window, and clear of panels and messages
F_KEY = 41         # the server's number for it


class Hands:
    """Keys and the mouse, without the time that another program needs to start."""

    def __init__(self, screen):
        self.test, self.x = ctypes.CDLL("libXtst.so.6"), screen.x
        self.display = ctypes.c_void_p(screen.display)

    def send(self, event, *numbers):
        getattr(self.test, f"XTestFake{event}Event")(self.display, *numbers, ctypes.c_ulong(0))
        self.x.XFlush(self.display)

    def press(self, key):
        for down in 1, 0: self.send("Key", key, down)


def film(folder):
    path = os.path.join(folder, "steps.mkv")
    steps = f"color=gray:s=32x18:r=30:d=60,geq=lum='40+28*mod(N,{LEVELS})':cb=128:cr=128,scale=640:360"
    subprocess.run(["ffmpeg", "-v", "error", "-f", "lavfi", "-i", steps, "-preset", "veryfast", "-pix_fmt", "yuv420p", path], check=True)
    return path


def shows_film(screen, place):
    """Several pictures in turn: the window manager's own colours don't change."""
    seen, end_of_wait = set(), time.monotonic() + 15
    while len(seen - {None}) < 3 and time.monotonic() < end_of_wait:
        seen.add(screen.level(*place))
        time.sleep(0.002)
    return len(seen - {None}) >= 3


def to_full_screen(screen, hands):
    asked = time.monotonic()
    hands.press(F_KEY)
    while screen.level(*CORNER) not in range(LEVELS):
        if time.monotonic() > asked + 5: sys.exit("no full screen came")
        time.sleep(0.001)
    taken = time.monotonic() - asked
    time.sleep(0.5)
    hands.press(F_KEY)
    time.sleep(0.8)
    return taken * 1000


def lost_in_drag(screen, hands):
    hands.send("Motion", -1, *MIDDLE)
    hands.send("Button", 1, 1)
    began = moved = time.monotonic()
    missed, last = 0, screen.level(*MIDDLE)
    while (now := time.monotonic()) < began + DRAG:
        if now > moved + 0.008: # as a mouse of 125 Hz reports
            moved, turn = now, (now - began) * 2 * math.pi
            hands.send("Motion", -1, MIDDLE[0] + round(150 * math.sin(turn)), MIDDLE[1] + round(60 * math.sin(2 * turn)))
        level = screen.level(*MIDDLE)
        if level is not None and level != last: missed, last = missed + (level - last - 1) % LEVELS, level
        time.sleep(0.001)
    hands.send("Button", 1, 0)
    return missed


def main(desk):
    program, runs = sys.argv[1], int(sys.argv[2]) if len(sys.argv) > 2 else 5
    path, screen = film(desk.folder), Screen(desk.display)
    hands = Hands(screen)
    players = {"ours": [program], "mpv": ["mpv", "--no-config", "--no-terminal", "--vo=x11", "--hwdec=no", "--geometry=50%:50%"]}
    switches, drags = {name: [] for name in players}, {name: [] for name in players}
    for _ in range(runs): # in turn, so that a busy machine is busy for all
        for name, command in players.items():
            subprocess.run(["rm", "-rf", os.path.join(desk.folder, "vantorel")], check=True) # the dragged place
            player = desk.start(*command, path)
            try:
                if not shows_film(screen, MIDDLE): sys.exit(f"{name} showed no film")
                time.sleep(1)
                if screen.level(*CORNER) is not None: sys.exit(f"the window of {name} covers the watched corner")
                switches[name] += [to_full_screen(screen, hands) for _ in range(3)]
                drags[name].append(lost_in_drag(screen, hands))
            finally:
                end(player)

    print(f"{'':<40}{'ours':>8}{'mpv':>8}{'ours/mpv':>10}")
    for what, found in ("key to full-screen picture, ms", switches), (f"pictures not seen in a drag of {DRAG} s", drags):
        ours, peer = (statistics.median(found[name]) for name in players)
        print(f"{what:<40}{ours:8.0f}{peer:8.0f}" + (f"{ours / peer:10.2f}" if peer else f"{'-':>10}"))


if __name__ == "__main__":
    with Desk() as desk:
        main(desk)
