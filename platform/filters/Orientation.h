// What a file says has to be done to its pictures before they are shown.
#pragma once

struct AVStream;

// In this order.
struct Orientation {
    bool transposed = false; // rows become columns
    bool mirrored = false;   // left becomes right
    bool flipped = false;    // top becomes bottom
    bool operator==(const Orientation&) const = default;
};

Orientation OrientationOf(const AVStream& stream);                // the nearest quarter turn
void StoreOrientation(Orientation orientation, AVStream& stream); // of a file that hasn't begun

// The output pin of a source or splitter that knows.
class IOrientedPictures {
public:
    virtual ~IOrientedPictures() = default;
    virtual Orientation PictureOrientation() const = 0;
};
