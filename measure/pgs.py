"""Writes lines of text as a Blu-ray has them: pictures (PGS), which ffmpeg copies into a film but can't make."""
import itertools, struct, subprocess

WIDTH, HEIGHT, TOP = 1920, 160, 880 # of each picture, and where it stands on a frame of 1920 x 1080


def letters(text):
    """The brightness of each pixel, in 16 steps."""
    brightness = subprocess.run(["ffmpeg", "-v", "error", "-f", "lavfi", "-i", f"color=black:s={WIDTH}x{HEIGHT}:d=0.04:r=25", "-vf",
                                 f"drawtext=text='{text}':fontsize=64:fontcolor=white:x=(w-tw)/2:y=(h-th)/2,format=gray",
                                 "-frames:v", "1", "-f", "rawvideo", "-"], stdout=subprocess.PIPE, check=True).stdout
    return brightness.translate(bytes(i // 16 for i in range(256)))


def runs(row):
    for colour, same in itertools.groupby(row):
        length = sum(1 for _ in same)
        if colour and length == 1: yield bytes([colour])
        else: yield struct.pack(">BH", 0, (0xC000 if colour else 0x4000) | length) + (bytes([colour]) if colour else b"")
    yield b"\0\0"


def segment(seconds, kind, data=b""):
    return b"PG" + struct.pack(">IIBH", round(seconds * 90000), 0, kind, len(data)) + data


def write(name, lines):
    """`lines`: from, to, text; in seconds."""
    palette = b"\0\0" + b"".join(bytes([i, 235, 128, 128, i * 17]) for i in range(16))
    with open(name, "wb") as file:
        for start, end, text in lines:
            pixels = letters(text)
            picture = struct.pack(">HH", WIDTH, HEIGHT) + b"".join(
                run for y in range(HEIGHT) for run in runs(pixels[y * WIDTH:(y + 1) * WIDTH]))
            data = struct.pack(">I", len(picture))[1:] + picture
            pieces = [data[at:at + 65000] for at in range(0, len(data), 65000)]
            file.write(segment(start, 0x16, struct.pack(">HHBHBBBB HBBHH", 1920, 1080, 0x10, 0, 0x80, 0, 0, 1, 0, 0, 0, 0, TOP)))
            file.write(segment(start, 0x14, palette))
            for i, piece in enumerate(pieces):
                place = (0x80 if i == 0 else 0) | (0x40 if i == len(pieces) - 1 else 0)
                file.write(segment(start, 0x15, struct.pack(">HBB", 0, 0, place) + piece))
            file.write(segment(start, 0x80))
            file.write(segment(end, 0x16, struct.pack(">HHBHBBBB", 1920, 1080, 0x10, 1, 0, 0, 0, 0)) + segment(end, 0x80))
