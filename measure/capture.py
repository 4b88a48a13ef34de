"""Plays 20 s of 720p and records it as MPEG-4 with AAC. The peer is mpv, while ffmpeg makes the same file.

Pictures that never reach the screen are counted as in play.py.
"""
import glob, os, statistics, subprocess, sys, time

import play
from desk import Desk, end

NAME, RATE = "720p30 H.264", 30
play.FILMS[NAME] = ["1280x720", RATE, "-c:v libx264 -preset veryfast -crf 22"]
LAMBDA = 400 # of quality 90


def pictures_in(path):
    return int(subprocess.check_output(["ffprobe", "-v", "error", "-select_streams", "v", "-count_packets", "-show_entries",
                                        "stream=nb_read_packets", "-of", "default=nw=1:nk=1", path]))


def begin(desk, screen, *command):
    """Starts a player, and leaves it paused at the film's start."""
    player = desk.start(*command)
    if not screen.wait_for(lambda level: level is not None, 15): sys.exit(f"{command[0]} shows no picture")
    time.sleep(1.5) # until its window takes keys
    keys(desk, "space", "Home")
    return player


def keys(desk, *names):
    for name in names:
        subprocess.run(["xdotool", "key", name], env=desk.env, check=True)
        time.sleep(0.7)


def finish(desk, screen, player):
    before = play.processor_seconds(player.pid)
    subprocess.run(["xdotool", "key", "space"], env=desk.env, check=True)
    missed = screen.missed(time.monotonic() + play.SECONDS - 0.5)
    time.sleep(1.5)
    seconds = play.processor_seconds(player.pid) - before
    end(player)
    return seconds, missed


def ours(desk, screen, program, film, folder):
    os.makedirs(os.path.join(folder, "vantorel"))
    with open(os.path.join(folder, "vantorel", "VTLCfg.ini"), "w", encoding="utf-16") as file:
        file.write(f"[\\Software\\Vantorel\\VTL2.0]\nCaptureFolder=str:{folder}\nClipCaptureEncoder=int:0\n")
    player = begin(desk, screen, "env", f"XDG_CONFIG_HOME={folder}", program, film)
    xdotool = lambda *words: subprocess.check_output(["xdotool", *words], env=desk.env, text=True).strip()
    main = xdotool("getactivewindow")
    keys(desk, "alt+c", "Return")
    xdotool("getactivewindow", "windowmove", "0", "690", "windowactivate", "--sync", main) # off the picture
    seconds, missed = finish(desk, screen, player)
    return seconds, missed, pictures_in(glob.glob(os.path.join(folder, "*.mkv"))[0])


def peer(desk, screen, film, folder):
    os.makedirs(folder)
    clip, bindings = os.path.join(folder, "clip.mkv"), os.path.join(folder, "keys")
    open(bindings, "w").write("HOME seek 0 absolute\n")
    player = begin(desk, screen, "mpv", "--no-config", "--no-terminal", "--vo=x11", "--ao=pulse", "--hwdec=no", "--keep-open",
                   f"--geometry={play.WINDOW}", f"--input-conf={bindings}", film)
    encoder = desk.start("ffmpeg", "-re", "-i", film, "-c:v", "mpeg4", "-flags", "+qscale", "-global_quality", str(LAMBDA),
                         "-qmin", "1", "-g", str(2 * RATE), "-c:a", "aac", "-b:a", "192k", clip)
    seconds, missed = finish(desk, screen, player)
    used = os.wait4(encoder.pid, 0)[2]
    return seconds + used.ru_utime + used.ru_stime, missed, pictures_in(clip)


def main(desk):
    program, runs = sys.argv[1], int(sys.argv[2]) if len(sys.argv) > 2 else 1
    clips = os.path.join(os.path.dirname(program), "..", "measure-films")
    os.makedirs(clips, exist_ok=True)
    film, screen = play.film(clips, NAME), play.Screen(desk.display)
    rounds = [(ours(desk, screen, program, film, os.path.join(desk.folder, f"ours{run}")),
               peer(desk, screen, film, os.path.join(desk.folder, f"peer{run}"))) for run in range(runs)]
    print(f"\n{NAME} as MPEG-4\n{'':<24}{'ours':>10}{'mpv+ffmpeg':>14}{'ours/peer':>12}")
    for column, what in enumerate(["processor, s", "pictures not seen", "pictures in the file"]):
        own, other = (statistics.median(pair[who][column] for pair in rounds) for who in (0, 1))
        print(f"{what:<24}{own:10.2f}{other:14.2f}" + (f"{own / other:12.2f}" if other else ""))


if __name__ == "__main__":
    with Desk() as desk:
        main(desk)
