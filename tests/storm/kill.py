"""./fuzz kill: the player is killed at random moments while it stores things. Afterwards everything must be readable, and
nothing older than two seconds may be missing."""
import os, random, subprocess, sys, time

from yard import Yard

KINDS = "setting", "album", "bookmark", "key"
NEWEST = 2 # seconds that may be lost


def told(line):
    """What a change was, its number, and when: "setting 17 at 1234.567"."""
    words = line.split()
    return (words[0], int(words[1]), float(words[3])) if len(words) == 4 and words[0] in KINDS else None


def main(program, times=50, seed=None):
    seed = int(seed) if seed else random.randrange(1, 1000000)
    print(f"The seed is {seed}.", flush=True)
    chance = random.Random(seed)
    lost = 0
    oldest = dict.fromkeys(KINDS, 0.0)
    stored = dict.fromkeys(KINDS, 0)
    with Yard() as yard:
        home = yard.home("home")
        env = yard.environment(home)
        for life in range(int(times)):
            first = life * 10000 + 1
            player = subprocess.Popen([program, "keep", str(seed + life), str(first)], env=env, text=True, errors="replace",
                                      stdin=subprocess.DEVNULL, stdout=subprocess.DEVNULL, stderr=subprocess.PIPE)
            changes = []
            while not changes: # the first change has been made
                line = player.stderr.readline()
                if not line: sys.exit("The player doesn't start.")
                if told(line): changes.append(told(line))
            time.sleep(chance.uniform(0, 6))
            player.kill()
            end = time.monotonic()
            changes += filter(None, map(told, player.stderr))
            player.wait()

            look = subprocess.run([program, "look"], env=env, text=True, stderr=subprocess.PIPE, stdout=subprocess.DEVNULL)
            found = {kind: value for kind, _, value in (line.partition(" ") for line in look.stderr.splitlines())}
            for kind in KINDS:
                value = found.get(kind, "unread")
                number = int(value or 0) if value.isdigit() or not value else None
                missing = [when for which, value, when in changes if which == kind and (number is None or value > number)]
                age = end - min(missing) if missing else 0
                oldest[kind] = max(oldest[kind], age)
                if number is None or number < stored[kind] or age > NEWEST:
                    lost += 1
                    print(f"Kill {life + 1}: {kind} is {value!r}; {age:.1f} s are lost, before it was {stored[kind]}.",
                          flush=True)
                stored[kind] = number or 0
        rests = [name for _, _, names in os.walk(home) for name in names if ".tmp-" in name]
    print("The most that was lost: " + ", ".join(f"{kind} {age:.2f} s" for kind, age in oldest.items()))
    print(f"{times} kills, {lost} losses, unfinished files left: {' '.join(rests) or 'none'}")
    return lost > 0


sys.exit(main(*sys.argv[1:]))
