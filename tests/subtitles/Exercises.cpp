/*
 * Runs arbitrary bytes through the subtitle code in two ways: as picture subtitles, which are
 * written to disk, loaded and decoded, and as a text that is edited, saved and read again. Bytes
 * that won't load end the first quietly, while a wrong edit throws its story.
 */
#include "subtitles/SubtitleTrack.h"
#include "tests/Exercise.h"
#include "tests/subtitles/Edits.h"

#include <QTemporaryDir>

namespace {

// An IDX file, and behind it the pictures of the SUB file.
void LoadPictures(const QByteArray& bytes)
{
    static const QTemporaryDir folder;
    const QString name = folder.filePath("film");
    // The bytes are cut where this mark first stands, and the mark goes to the SUB file. Without
    // one, indexOf gives -1 and max makes it 0, so the IDX file is empty and the SUB file gets
    // everything.
    const qsizetype packs = std::max<qsizetype>(bytes.indexOf(QByteArrayView("\0\0\1\xBA", 4)), 0);
    if (!WriteQuickly(name + ".idx", bytes.first(packs)) || !WriteQuickly(name + ".sub", bytes.sliced(packs)))
        return;
    constexpr size_t mostLines = 10;
    std::recursive_mutex lock;
    TSubtitleTrack track(lock);
    if (!track.LoadVobSub(name + ".idx", {}))
        return;
    const auto lines = track.Classes.front().Lines;
    for (size_t i = 0; i < std::min(lines.size(), mostLines); i++)
        track.DecodeVobSubLine(lines[i].Text);
}

void EditLines(const QByteArray& bytes)
{
    TryEdits(bytes, [](const TTriedEdit& edit) {
        if (edit.Outcome == TTriedEdit::Wrong)
            throw std::runtime_error(edit.Story.toStdString());
    });
}

// clang-format off
const TExercise exercises[] = {
    { "edits", EditLines },
    { "vobsub", LoadPictures },
};
// clang-format on

} // namespace

std::span<const TExercise> SubtitleExercises() { return exercises; }
