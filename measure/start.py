"""Starts the built program and an empty Qt window in turn, and watches the screen's memory for what a person would see.

A window is finished when its last pixel has changed: a frame that is filled later doesn't count.
"""
import mmap, os, shutil, statistics, subprocess, sys, time

from desk import Desk, end

WATCHED = 0.8 # seconds; they lie within one second of the clock that the idle window shows
EMPTY = """
#include <QApplication>
#include <QWidget>
int main(int argc, char** argv)
{
    QApplication application(argc, argv);
    QWidget window;
    window.resize(960, 628);
    window.show();
    return application.exec();
}
"""


def empty_window(folder):
    program = os.path.join(folder, "empty")
    qt = f"/usr/include/{subprocess.check_output(['c++', '-print-multiarch'], text=True).strip()}/qt6"
    subprocess.run(["c++", "-std=c++17", "-O2", "-fPIC", *(f"-I{qt}/{part}" for part in ["", "QtCore", "QtGui", "QtWidgets"]),
                    "-xc++", "-", "-o", program, "-lQt6Widgets", "-lQt6Gui", "-lQt6Core"], input=EMPTY, text=True, check=True)
    return program


def changes_after(desk, screen, program):
    time.sleep(1 - time.time() % 1)
    seen, changes = bytearray(screen), [] # one copy: fresh memory for every look would take longer than the look
    began = time.monotonic()
    process = desk.start(program)
    while time.monotonic() < began + WATCHED:
        time.sleep(0.001)
        if seen != screen:
            memoryview(seen)[:] = screen
            changes.append(time.monotonic() - began)
    end(process)
    if not changes: sys.exit(f"{program} showed nothing")
    return changes


def finished_after(desk, screen, program):
    return changes_after(desk, screen, program)[-1]


def first_rest(changes):
    return next((now for now, then in zip(changes, changes[1:]) if then - now > 0.1), changes[-1])


def handed_over_after(desk, program):
    began = time.monotonic()
    desk.start(program, "/ADD").wait()
    return time.monotonic() - began


def row(what, ours, peers):
    middle, peer = statistics.median(ours) * 1000, statistics.median(peers) * 1000
    print(f"{what:<36}{middle:10.0f}{max(ours) * 1000:10.0f}{peer:14.0f}{middle / peer:8.2f}")


def main(desk):
    program, runs = sys.argv[1], int(sys.argv[2]) if len(sys.argv) > 2 else 10
    empty = empty_window(desk.folder)
    with open(desk.pixels, "rb") as file:
        screen = mmap.mmap(file.fileno(), 0, prot=mmap.PROT_READ)

    for each in empty, program: finished_after(desk, screen, each) # this reads the disk
    peers, firsts, laters = [], [], []
    for _ in range(runs): # in turn, so that a busy machine is busy for all
        peers.append(finished_after(desk, screen, empty))
        shutil.rmtree(os.path.join(desk.folder, "vantorel"))
        firsts.append(finished_after(desk, screen, program))
        laters.append(finished_after(desk, screen, program))

    album = os.path.join(desk.folder, "Documents/Vantorel/PlayList/Default.vpl")
    os.makedirs(os.path.dirname(album), exist_ok=True)
    with open(album, "w", encoding="utf-16") as file:
        file.write("[playlist]\n" + "".join(f"File{n}=/music/{n}.mp3\nTitle{n}=Song {n}\n" for n in range(1, 100_001)))
    with_album = [changes_after(desk, screen, program) for _ in range(runs)]
    os.remove(album)

    first = desk.start(program)
    time.sleep(1)
    seconds = [handed_over_after(desk, program) for _ in range(runs)]
    end(first)

    print(f"{'ms':<36}{'ours':>10}{'slowest':>10}{'empty window':>14}{'ratio':>8}")
    row("start to finished window", laters, peers)
    row("the same without any settings", firsts, peers)
    row("100,000 entries stored: it stands", [first_rest(each) for each in with_album], peers)
    row("  and previous and next are lit", [each[-1] for each in with_album], peers)
    row("a second start, handed over", seconds, peers)


if __name__ == "__main__":
    with Desk() as desk:
        main(desk)
