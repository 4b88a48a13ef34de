"""./fuzz growth: the built player plays the same items round after round. Once it knows them all, it must not need more
memory from round to round."""
import os, subprocess, sys

from yard import Yard, media_in

LEARNING = 10 # rounds in which codecs and caches are still filled
MOST = 1.03
ITEMS = 12 # of different kinds


def main(program, samples, rounds=30):
    kinds = {}
    for name in media_in(samples, program):
        kinds.setdefault(os.path.splitext(name)[1].lower(), name)
    items = list(kinds.values())[:ITEMS]
    held = []
    with Yard() as yard:
        player = subprocess.Popen([program, "rounds", "0", str(rounds), *items], env=yard.environment(yard.home("home")), text=True,
                                  errors="replace", stdin=subprocess.DEVNULL, stdout=subprocess.DEVNULL, stderr=subprocess.PIPE)
        for line in player.stderr:
            if not line.startswith("Round "): continue
            whole, used = (int(number) / 1024 for number in line.split()[1:])
            held.append(whole)
            print(f"round {len(held)}: {whole:.1f} MB, {used:.1f} MB of them in use", flush=True)
        player.wait()
    known = held[LEARNING:]
    half = len(known) // 2
    if half == 0: sys.exit("Too few rounds were played.")
    growth = (sum(known[-half:]) / half) / (sum(known[:half]) / half)
    print(f"The second half of {len(known)} rounds takes {growth:.3f} times the memory of the first.")
    return growth > MOST


sys.exit(main(*sys.argv[1:]))
