#!/usr/bin/env python3
"""Writes audio/speakers/HeadResponses.h from the measurements that come with libmysofa (package libmysofa1)."""
import ctypes
import math
import pathlib

SOURCE = "/usr/share/libmysofa/default.sofa"
RATE = 48000
TAPS = 128
LEAD = 18  # taps before the peak of the earliest response

# What the left ear hears: name, degrees to the left, sum of the squares.
RESPONSES = [
    ("Centre", 0, 0.7249),
    ("FrontNear", 30, 1.7169),
    ("FrontFar", -30, 0.2055),
    ("BackNear", 120, 1.2647),
    ("BackFar", -120, 0.0859),
]

HEAD = """\
// audio/speakers/HeadResponses.h
// What an ear hears of a click from each speaker, at 48 kHz. Written by data/head_responses.py.
//
// From the measurements of a KEMAR dummy head by Bill Gardner and Keith Martin, copyright 1994 MIT Media Laboratory:
// https://sound.media.mit.edu/resources/KEMAR.html. They are free for any use that names the authors.
#pragma once

// clang-format off
namespace HeadResponses {
"""


def measure():
    library = ctypes.CDLL("libmysofa.so.1")
    library.mysofa_open.restype = ctypes.c_void_p
    length, error = ctypes.c_int(), ctypes.c_int()
    sofa = library.mysofa_open(SOURCE.encode(), ctypes.c_float(RATE), ctypes.byref(length), ctypes.byref(error))
    if not sofa:
        raise SystemExit(f"{SOURCE}: error {error.value}")
    for _, degrees, _ in RESPONSES:
        left, right = (ctypes.c_float * length.value)(), (ctypes.c_float * length.value)()
        place = [ctypes.c_float(f(math.radians(degrees))) for f in (math.cos, math.sin, lambda _: 0)]
        delays = [ctypes.byref(ctypes.c_float()) for _ in range(2)]
        library.mysofa_getfilter_float(ctypes.c_void_p(sofa), *place, left, right, *delays)
        yield list(left)


def main():
    measured = list(measure())
    first = min(max(range(len(taps)), key=lambda i: abs(taps[i])) for taps in measured) - LEAD
    text = HEAD
    for (name, _, energy), taps in zip(RESPONSES, measured):
        taps = taps[first:first + TAPS]  # one cut for all keeps the time between the ears
        scale = math.sqrt(energy / sum(tap * tap for tap in taps))
        text += f"\ninline constexpr float {name}[{TAPS}] = {{\n"
        for row in range(0, TAPS, 8):
            text += "   " + "".join(f" {tap * scale:9.6f}f," for tap in taps[row:row + 8]) + "\n"
        text += "};\n"
    text += "\n} // namespace HeadResponses\n// clang-format on\n"
    (pathlib.Path(__file__).parent.parent / "audio/speakers/HeadResponses.h").write_text(text)


main()
