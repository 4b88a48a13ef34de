"""Plays a DVD whose film begins by itself: from the start to the first picture, and the processor's time for 20 seconds.

As in play.py, a patch in the middle of the film changes its brightness with every picture.
"""
import os, statistics, subprocess, sys

from desk import Desk
from play import LEVELS, SECONDS, WINDOW, Screen, ours, watch

RATE = 25


def disc(folder):
    path = os.path.join(folder, "dvd")
    if not os.path.exists(path):
        film, length = path + ".mpg", SECONDS + 10
        patch = f"color=gray:s=180x144:r={RATE}:d={length},geq=lum='40+28*mod(N,{LEVELS})':cb=128:cr=128"
        subprocess.run(["ffmpeg", "-v", "error", "-y", "-f", "lavfi", "-i", f"testsrc2=s=720x576:r={RATE}:d={length},noise=alls=8:allf=t",
                        "-f", "lavfi", "-i", patch, "-f", "lavfi", "-i", f"sine=440:r=48000:d={length}",
                        "-filter_complex", "[0][1]overlay=(W-w)/2:(H-h)/2[v]", "-map", "[v]", "-map", "2", "-target", "pal-dvd",
                        "-aspect", "16:9", film], check=True)
        author = f'<dvdauthor><vmgm><fpc>jump title 1;</fpc></vmgm><titleset><titles><pgc><vob file="{film}"/></pgc></titles></titleset></dvdauthor>'
        subprocess.run(["dvdauthor", "-o", path + ".part", "-x", "/dev/stdin"], input=author.encode(), check=True,
                       env=dict(os.environ, VIDEO_FORMAT="PAL"), stderr=subprocess.DEVNULL)
        os.rename(path + ".part", path)
        os.remove(film)
    return path


def main(desk):
    program, runs = sys.argv[1], int(sys.argv[2]) if len(sys.argv) > 2 else 3
    clips = os.path.join(os.path.dirname(program), "..", "measure-films")
    os.makedirs(clips, exist_ok=True)
    path = disc(clips)
    players = {
        "ours": [*ours(program, desk.folder, "DVDContinuePlay=int:0"), path],
        "mpv": ["mpv", "--no-config", "--no-terminal", "--vo=x11", "--ao=pulse", "--hwdec=no", f"--geometry={WINDOW}",
                f"--dvd-device={path}", "dvd://"],
    }
    screen = Screen(desk.display)
    results = {player: [] for player in players}
    for _ in range(runs): # in turn, so that a busy machine is busy for all
        for player, command in players.items():
            results[player].append(watch(command, desk, screen, SECONDS))
    print(f"{'':<20}{'ours':>10}{'mpv':>10}{'ours/mpv':>10}")
    for what in ["first picture, s", "processor, s", "pictures not seen"]:
        one, other = (statistics.median([run[what] for run in results[player] if what in run] or [float("nan")]) for player in players)
        print(f"{what:<20}{one:10.2f}{other:10.2f}" + (f"{one / other:10.2f}" if other else ""))


if __name__ == "__main__":
    with Desk() as desk:
        main(desk)
