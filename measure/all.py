"""Runs the measurements one after the other, the films and the start first, and prints their rows as one table.

Ratios above 1 stand out. After so many minutes no further measurement begins, and those that are left are named: with 15
it takes 20 at most.
"""
import os, re, subprocess, sys, time

FIRST = ["play", "start"]


def names(top):
    files = sorted(os.listdir(os.path.join(top, "measure")))
    found = {os.path.splitext(file)[0] for file in files if file.endswith((".cpp", ".sh"))} - {"all"}
    return FIRST + sorted(found - set(FIRST))


def is_number(field):
    return re.fullmatch(r"-?\d+(\.\d+)?|-|nan|inf", field)


def cells(line):
    """The texts of a line by their last columns: numbers stand right below the end of their heads."""
    return {cell.end(): cell.group() for cell in re.finditer(r"\S+(?: \S+)*", line)}


def rows(printed):
    """What is measured, ours, the peer's, the peer's name and the ratio, of each row that a measurement has printed."""
    section, unit, heads = "", "", {}
    for line in printed.splitlines():
        fields = cells(line)
        texts = list(fields.values())
        if "ours" in texts:
            unit = "" if line.startswith(" ") else fields.pop(next(iter(fields)))
            heads = fields
        elif len(texts) == 1:
            section = texts[0].partition(";")[0]
        elif heads and texts and all(map(is_number, texts[1:])):
            *players, last = heads.values()
            named = last.partition("/")[2]
            peer = named if named in players else players[-1]
            values = {name: fields.get(end, "") for end, name in heads.items()}
            yield ", ".join(part for part in [section, texts[0], unit] if part), values["ours"], values[peer], peer, values[last]


def main(top, minutes):
    began = time.monotonic()
    print(f"{time.strftime('%d %B %Y')}, {os.cpu_count()} cores, load {os.getloadavg()[0]:.1f}\n")
    print("| | ours | peer | | ours / peer |\n|---|---|---|---|---|", flush=True)
    left = names(top)
    while left and time.monotonic() < began + minutes * 60:
        name = left.pop(0)
        run = subprocess.run([os.path.join(top, "bench"), name], stdout=subprocess.PIPE, text=True, check=False)
        found = list(rows(run.stdout))
        for what, ours, theirs, peer, ratio in found:
            shown = f"**{ratio}**" if ratio not in ("", "-") and float(ratio) > 1 else ratio
            print(f"| `{name}`: {what} | {ours} | {theirs} | {peer} | {shown} |", flush=True)
        if run.returncode or not found:
            print(f"| `{name}` failed | | | | |", flush=True)
    if left:
        print(f"\nNot measured for want of time: {', '.join(left)}.")


if __name__ == "__main__":
    main(sys.argv[1], float(sys.argv[2]) if len(sys.argv) > 2 else 15)
