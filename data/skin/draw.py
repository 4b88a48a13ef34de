#!/usr/bin/python3
"""Draws the default skin and packs it: the one that is built into the player, and those for finer screens.

Run it after changing default_skin.py or symbols.py, and commit what it writes.
Debian packages: python3-cairo python3-numpy
"""

import math
import pathlib
import struct
import zipfile

import cairo
import numpy as np

import default_skin as skin

HERE = pathlib.Path(__file__).resolve().parent
ARCHIVES = {100: HERE / "Default.vsf"}
ARCHIVES |= {percent: HERE.parent / ("shipped/Skins/Default%d.vsf" % percent) for percent in (125, 150, 175, 200)}


def scaled(length, scale):
    return int(math.floor(length * scale + 0.5))


def picture(name, scale):
    """32 bits a pixel, straight alpha, lowest row first."""
    width, height, _, paint, _ = skin.PICTURES[name]
    width, height = scaled(width, scale), scaled(height, scale)
    surface = cairo.ImageSurface(cairo.FORMAT_ARGB32, width, height)
    c = cairo.Context(surface)
    c.scale(scale, scale)
    paint(c)
    surface.flush()
    shape = surface.get_height(), surface.get_stride() // 4, 4
    data = np.frombuffer(surface.get_data(), np.uint8).reshape(shape)[:, :surface.get_width()].astype(float)
    colour = np.clip(data[:, :, :3] * 255 / np.maximum(data[:, :, 3:], 1) + 0.5, 0, 255)
    pixels = np.concatenate([colour, data[:, :, 3:]], axis=2).astype(np.uint8)[::-1].tobytes()
    header = struct.pack("<IiiHHIIiiII", 40, width, height, 1, 32, 0, len(pixels), 0, 0, 0, 0)
    return struct.pack("<2sIHHI", b"BM", 54 + len(pixels), 0, 0, 54) + header + pixels


def layout(sections, scale):
    text = ""
    for section, keys in sections:
        text += "[%s]\n" % section
        text += "".join("%s=%s\n" % (key, scaled(value, scale) if key in skin.GEOMETRY else value) for key, value in keys.items()) + "\n"
    return text.encode("utf-8-sig")


def write(path, scale):
    path.parent.mkdir(parents=True, exist_ok=True)
    files = {name: layout(sections, scale) for name, sections in skin.LAYOUTS.items()}
    themes = "".join("%s=%d, %d\n" % (name, *theme) for name, theme in skin.THEMES.items())
    files["ColorTheme.ini"] = ("[ColorTheme]\n" + themes).encode("utf-8-sig")
    files |= {name: picture(name, scale) for name in skin.PICTURES}
    with zipfile.ZipFile(path, "w", zipfile.ZIP_DEFLATED, compresslevel=9) as archive:
        for name, data in files.items():
            entry = zipfile.ZipInfo(name)               # without a date, so the same skin is the same file
            entry.compress_type = zipfile.ZIP_DEFLATED
            archive.writestr(entry, data)


if __name__ == "__main__":
    for percent, path in ARCHIVES.items():
        write(path, percent / 100)
