"""Presses keys in the built program and in mpv, both paused in full screen, and watches the screen's memory."""
import ctypes, mmap, os, statistics, subprocess, sys, time

from desk import Desk, end

WIDTH, HEIGHT = 1280, 720
ENTRIES = 100_000


class Hands:
    """Keys without the start of a program for each, and eyes on some rows in the middle of the screen."""

    def __init__(self, desk):
        self.x, self.test = ctypes.CDLL("libX11.so.6"), ctypes.CDLL("libXtst.so.6")
        self.x.XOpenDisplay.restype = ctypes.c_void_p
        self.display = ctypes.c_void_p(self.x.XOpenDisplay(desk.display.encode()))
        with open(desk.pixels, "rb") as file:
            self.screen = mmap.mmap(file.fileno(), 0, prot=mmap.PROT_READ)
        self.middle = len(self.screen) - WIDTH * 4 * HEIGHT // 2

    def look(self):
        return self.screen[self.middle:self.middle + WIDTH * 4 * 8]

    def press(self, key):
        code = self.x.XKeysymToKeycode(self.display, self.x.XStringToKeysym(key.encode())) & 0xFF
        for is_down in 1, 0: self.test.XTestFakeKeyEvent(self.display, code, is_down, 0)
        self.x.XFlush(self.display)

    def changed_after(self, key):
        time.sleep(0.7) # longer than a player takes two presses for one that is held
        seen, began = self.look(), time.monotonic()
        self.press(key)
        while self.look() == seen:
            if time.monotonic() > began + 5: sys.exit(f"{key} changed nothing")
            time.sleep(0.0005)
        return time.monotonic() - began


def started(desk, hands, *command, plays=3):
    empty, process = hands.look(), desk.start(*command)
    for _ in range(300):
        if hands.look() == empty: time.sleep(0.1)
    time.sleep(plays)
    hands.press("space")
    return process


def picture_times(desk, hands, command, key, presses, **how):
    process = started(desk, hands, *command, **how)
    try: return [hands.changed_after(key) for _ in range(presses)]
    finally: end(process); time.sleep(0.5)


def menu_times(desk, hands, command, presses):
    process, times = started(desk, hands, *command), []
    try:
        for _ in range(presses):
            times.append(hands.changed_after("Menu"))
            hands.press("Escape")
        return times
    finally: end(process); time.sleep(0.5)


def row(what, ours, peers):
    middle, peer = statistics.median(ours) * 1000, statistics.median(peers) * 1000
    print(f"{what:<44}{middle:8.1f}{max(ours) * 1000:9.1f}{peer:8.1f}{middle / peer:8.2f}")


def main(desk):
    program, presses = sys.argv[1], int(sys.argv[2]) if len(sys.argv) > 2 else 10
    piece, film, sparse, entries = (os.path.join(desk.folder, name) for name in ("piece.mkv", "film.mkv", "sparse.mkv", "list.m3u"))
    ffmpeg = ["ffmpeg", "-v", "error"]
    # Seven seconds again and again, so that no step of five lands on the same picture.
    subprocess.run([*ffmpeg, "-f", "lavfi", "-i", f"testsrc2=s={WIDTH}x{HEIGHT}:r=25:d=7,hue=h=50*t", "-f", "lavfi", "-i", "sine=d=7",
                    "-c:v", "libx264", "-preset", "veryfast", "-g", "25", "-c:a", "aac", piece], check=True)
    subprocess.run([*ffmpeg, "-stream_loop", str(3 + presses), "-i", piece, "-c", "copy", film], check=True)
    # One key frame in 250 pictures, so that a step which decodes from there shows it.
    subprocess.run([*ffmpeg, "-f", "lavfi", "-i", "testsrc2=s=1920x1080:r=30:d=12,hue=h=50*t", "-f", "lavfi", "-i", "sine=d=12",
                    "-c:v", "libx264", "-preset", "veryfast", "-g", "250", "-sc_threshold", "0", "-c:a", "aac", sparse], check=True)
    with open(entries, "w") as file:
        file.writelines([film + "\n", *(f"/music/{number}.mp3\n" for number in range(1, ENTRIES))])

    hands, ours = Hands(desk), [program, "/FULLSCREEN"]
    mpv = ["mpv", "--no-config", "--no-terminal", "--vo=x11", "--ao=pulse", "--hwdec=no", "--fs", "--no-osc", "--no-osd-bar"]
    steps, peer_steps = (picture_times(desk, hands, [*player, sparse], "period", 2 * presses, plays=7) for player in (ours, mpv))
    seeks, peer_seeks = (picture_times(desk, hands, [*player, film], "Right", presses, plays=3.4) for player in (ours, mpv))
    short, long = (menu_times(desk, hands, [*ours, name], presses) for name in (film, entries))

    print(f"{'ms':<44}{'ours':>8}{'slowest':>9}{'peer':>8}{'ratio':>8}")
    row("a frame step, 7 s behind a key frame", steps, peer_steps)
    row("five seconds on, beside mpv", seeks, peer_seeks)
    row(f"the menu with {ENTRIES:,} entries, beside one", long, short)


if __name__ == "__main__":
    with Desk() as desk:
        main(desk)
