"""Plays the same films with the built program, mpv and ffplay, on a screen without a graphics card.

A patch in the middle of each film changes its brightness with every picture, so what a person sees can be counted from
outside: the first picture, the one after a seek, and those that never came.
"""
import ctypes, math, os, statistics, subprocess, sys, time

from desk import Desk, end

SECONDS = 20
SEEK = 5       # seconds that an arrow key goes on
SEEKS = 3      # one after the other
LEVELS = 7     # SEEK is no multiple of it at 30 or 60 pictures a second
WINDOW = "1122x631" # the picture of a film in our window on a screen of 1280 x 720; the peers get the same
FILMS = {      # name: [size, pictures a second, codec]
    "1080p30 H.264": ["1920x1080", 30, "-c:v libx264 -preset veryfast -crf 24"],
    "1080p60 H.265": ["1920x1080", 60, "-c:v libx265 -preset ultrafast -crf 26 -x265-params log-level=error"],
    "2160p30 H.264": ["3840x2160", 30, "-c:v libx264 -preset veryfast -crf 26"],
    "1080p30 MPEG-2": ["1920x1080", 30, "-c:v mpeg2video -bf 2 -b:v 20M -maxrate 30M -bufsize 10M"],
}
TICK = os.sysconf("SC_CLK_TCK")


def film(folder, name):
    size, rate, codec = FILMS[name]
    path = os.path.join(folder, name.replace(" ", "-") + ".mkv")
    if not os.path.exists(path):
        width, height = map(int, size.split("x"))
        patch = f"color=gray:s={width // 8}x{height // 8}:r={rate}:d={SECONDS},geq=lum='40+28*mod(N,{LEVELS})':cb=128:cr=128"
        subprocess.run(["ffmpeg", "-v", "error", "-y", "-f", "lavfi", "-i", f"testsrc2=s={size}:r={rate}:d={SECONDS},noise=alls=8:allf=t",
                        "-f", "lavfi", "-i", patch, "-f", "lavfi", "-i", f"sine=440:d={SECONDS}",
                        "-filter_complex", "[0][1]overlay=(W-w)/2:(H-h)/2[v]", "-map", "[v]", "-map", "2", *codec.split(),
                        "-g", str(rate * 4), "-pix_fmt", "yuv420p", "-c:a", "aac", path + ".part.mkv"], check=True)
        os.rename(path + ".part.mkv", path)
    return path


class Screen:
    """Reads the pixel in the middle."""

    def __init__(self, display):
        x = self.x = ctypes.CDLL("libX11.so.6")
        x.XOpenDisplay.restype = x.XGetImage.restype = ctypes.c_void_p
        x.XDefaultRootWindow.argtypes = [ctypes.c_void_p]
        x.XDefaultRootWindow.restype = x.XGetPixel.restype = ctypes.c_ulong
        x.XGetImage.argtypes = [ctypes.c_void_p, ctypes.c_ulong] + [ctypes.c_int] * 2 + [ctypes.c_uint] * 2 + [ctypes.c_ulong, ctypes.c_int]
        x.XGetPixel.argtypes = [ctypes.c_void_p, ctypes.c_int, ctypes.c_int]
        self.display = x.XOpenDisplay(display.encode())
        self.root = x.XDefaultRootWindow(self.display)
        self.free = ctypes.CDLL(None).free
        self.free.argtypes = [ctypes.c_void_p]

    def level(self, x=640, y=372):
        """The number of the patch's brightness, or None where no film is."""
        image = self.x.XGetImage(self.display, self.root, x, y, 1, 1, 0xFFFFFFFF, 2)
        green = self.x.XGetPixel(image, 0, 0) >> 8 & 255
        self.free(ctypes.cast(image + 16, ctypes.POINTER(ctypes.c_void_p))[0])
        self.free(image)
        luma = green / 255 * 219 + 16
        return None if luma < 30 else round((luma - 40) / 28)

    def wait_for(self, wanted, seconds):
        end = time.monotonic() + seconds
        while time.monotonic() < end:
            if wanted(self.level()): return time.monotonic()
            time.sleep(0.001)
        return None

    def missed(self, until):
        """How many pictures were not seen."""
        missed, last = 0, self.level()
        while time.monotonic() < until:
            level = self.level()
            if level is not None and level != last: missed, last = missed + (level - last - 1) % LEVELS, level
            time.sleep(0.001)
        return missed


def processor_seconds(pid):
    fields = open(f"/proc/{pid}/stat").read().rsplit(")", 1)[1].split()
    return (int(fields[11]) + int(fields[12])) / TICK


def peak_megabytes(pid):
    for line in open(f"/proc/{pid}/status"):
        if line.startswith("VmHWM"): return int(line.split()[1]) / 1024


def watch(command, desk, screen, seconds):
    """From the start to the first picture, and what it takes to play on for so long."""
    began = time.monotonic()
    player = desk.start(*command)
    found = {}
    first = screen.wait_for(lambda level: level is not None, 15)
    if first:
        found["first picture, s"] = first - began
        found["pictures not seen"] = screen.missed(first + seconds)
        found["processor, s"] = processor_seconds(player.pid)
        found["peak memory, MB"] = peak_megabytes(player.pid)
    end(player)
    return found


def play(command, path, desk, screen, rate, exact=True):
    """One run from the start to the end, and one in which somebody seeks while the film is paused."""
    command = [*command, path]
    found = watch(command, desk, screen, SECONDS - 0.5)

    player = desk.start(*command)
    if screen.wait_for(lambda level: level is not None, 15):
        time.sleep(1)
        key = lambda name: subprocess.run(["xdotool", "key", name], env=desk.env, check=False)
        key("space")
        waits = []
        for _ in range(SEEKS):
            time.sleep(0.7)
            before = screen.level()
            asked = time.monotonic()
            key("Right")
            wanted = (before + SEEK * rate) % LEVELS # a key frame may be seen on the way
            came = screen.wait_for(lambda level: level == wanted if exact else level not in (None, before), 5)
            if came: waits.append(came - asked)
        if waits: found["seek, s"] = statistics.median(waits)
    end(player)
    return found


def ours(program, folder, *settings):
    """The command that starts it with these settings. Arrow keys go to the exact picture, as the peer's do."""
    folder = os.path.join(folder, "-".join(["settings", *settings]).replace("=", ""))
    os.makedirs(os.path.join(folder, "vantorel"))
    with open(os.path.join(folder, "vantorel", "VTLCfg.ini"), "w", encoding="utf-16") as file:
        file.write("\n".join(["[\\Software\\Vantorel\\VTL2.0\\OptionArea]", "UseAVIKeyFrame=int:0", "UseDirKeyFrame=int:0", *settings, ""]))
    return ["env", f"XDG_CONFIG_HOME={folder}", program]


def main(desk):
    program, runs = sys.argv[1], int(sys.argv[2]) if len(sys.argv) > 2 else 1
    clips = os.path.join(os.path.dirname(program), "..", "measure-films")
    os.makedirs(clips, exist_ok=True)
    folder = desk.folder
    keys = os.path.join(folder, "keys")
    open(keys, "w").write(f"RIGHT seek {SEEK} exact\n")
    players = {
        "ours": ours(program, folder),
        "mpv": ["mpv", "--no-config", "--no-terminal", "--vo=x11", "--ao=pulse", "--hwdec=no", f"--geometry={WINDOW}", f"--input-conf={keys}"],
        "ffplay": ["ffplay", "-v", "quiet", "-x", WINDOW.split("x")[0], "-y", WINDOW.split("x")[1], "-seek_interval", str(SEEK)],
    }
    if runs == 1: del players["ffplay"] # one round is to end within five minutes
    variants = { # of ours, for the first film
        "  without transforms": ours(program, folder, "FastestMode=int:1"),
        "  with the time drawn in": ours(program, folder, "TimeDisplayCond=int:2"),
    }
    screen = Screen(desk.display)
    for name in FILMS:
        path, rate = film(clips, name), FILMS[name][1]
        results = {player: [] for player in players}
        varied = {variant: [] for variant in variants if name == next(iter(FILMS))}
        decoding = []
        for _ in range(runs): # in turn, so that a busy machine is busy for all
            before = os.times()
            subprocess.run(["ffmpeg", "-v", "error", "-i", path, "-an", "-f", "null", "-"], check=True)
            after = os.times()
            decoding.append(after.children_user + after.children_system - before.children_user - before.children_system)
            for player, command in players.items():
                results[player].append(play(command, path, desk, screen, rate, exact=player != "ffplay"))
            for variant, found in varied.items():
                found.append(play(variants[variant], path, desk, screen, rate).get("processor, s", math.nan))
        print(f"\n{name}; decoding alone: {statistics.median(decoding):.1f} s\n{'':<24}" + "".join(f"{p:>10}" for p in players)
              + f"{'ours/mpv':>10}")
        for what in ["processor, s", "first picture, s", "seek, s", "peak memory, MB", "pictures not seen"]:
            medians = {}
            for player, found in results.items():
                values = [one[what] for one in found if what in one]
                if values: medians[player] = statistics.median(values)
            ratio = f"{medians['ours'] / medians['mpv']:10.2f}" if medians.get("mpv") and "ours" in medians else f"{'':>10}"
            print(f"{what:<24}" + "".join(f"{medians[p]:10.2f}" if p in medians else f"{'-':>10}" for p in players) + ratio, flush=True)
            for variant, found in varied.items() if what == "processor, s" else []:
                seconds, peer = statistics.median(found), medians.get("mpv", math.nan)
                print(f"{variant:<24}{seconds:10.2f}{peer:10.2f}{'':>{10 * (len(players) - 2)}}{seconds / peer:10.2f}", flush=True)


if __name__ == "__main__":
    with Desk() as desk:
        main(desk)
