#include "capture/recording/Recording.h"

#include "capture/CaptureFiles.h"
#include "core/texts/MessageTable.h"
#include "platform/threads/Background.h"
#include "platform/threads/Urgency.h"

namespace {

constexpr size_t mostPictureBytes = 256 << 20;
constexpr size_t mostSoundBytes = 128 << 20; // ten minutes of a CD
constexpr Time longestHeld = second;         // what lies between here and the ear is shorter
constexpr size_t mostHeld = 1000;            // blocks; positions may stand still
constexpr Time endless = std::numeric_limits<Time>::max() / 2;
constexpr TMessage tooSlow { "CaptureTooSlowMsg", "디스크가 녹음 속도를 따라오지 못합니다." };

} // namespace

std::shared_ptr<TRecording> TRecording::Start(
    std::unique_ptr<IRecordingWriter> writer, std::function<void(const TRecording&)> ended)
{
    const auto recording = std::make_shared<TRecording>();
    RunInBackground([recording, writer = std::shared_ptr(std::move(writer))] { recording->Work(*writer); },
        [recording, ended = std::move(ended)] { ended(*recording); });
    return recording;
}

void TRecording::TakePicture(const TPlanarImage& picture, const TWatchedSample& sample)
{
    if (std::lock_guard hold(lock); isStopped || pictureBytes > mostPictureBytes) {
        leftOut += !isStopped;
        return;
    }
    TCapturedPicture copy(picture, sample);
    std::lock_guard hold(lock);
    pictureBytes += copy.Bytes();
    pictures.push_back(std::move(copy));
    changed.notify_all();
}

void TRecording::TakeCoded(TCodedPicture picture)
{
    std::lock_guard hold(lock);
    if (isStopped)
        return;
    codedBytes += size_t(picture.Packet->size);
    coded.push_back(std::move(picture));
    isStopped = isOverrun = codedBytes > mostPictureBytes;
    changed.notify_all();
}

void TRecording::TakeSound(const TSoundBlock& block, Time position)
{
    TSoundBlock copy(block.Format(), block.Bytes());
    std::lock_guard hold(lock);
    if (isStopped)
        return;
    soundBytes += copy.Bytes().size();
    (holdsLatest ? held : sound).emplace_back(std::move(copy), position);
    while (!held.empty() && (held.size() > mostHeld || std::abs(position - held.front().second) > longestHeld)) {
        sound.push_back(std::move(held.front()));
        held.pop_front();
    }
    isStopped = isOverrun = soundBytes > mostSoundBytes;
    changed.notify_all();
}

void TRecording::HoldUnseenPictures()
{
    std::lock_guard hold(lock);
    shownUntil = 0;
}

void TRecording::HasShown(std::optional<Time> position)
{
    std::lock_guard hold(lock);
    if (shownUntil)
        shownUntil = position.value_or(endless);
    changed.notify_all();
}

void TRecording::HoldLatestSound()
{
    std::lock_guard hold(lock);
    holdsLatest = true;
}

void TRecording::TakeBackSound(Time from)
{
    std::lock_guard hold(lock);
    const auto unheard = std::ranges::find_if(held, [&](const auto& block) { return block.second >= from; });
    if (unheard != held.begin() && unheard != held.end()) { // the one before was heard in part
        auto& [block, position] = *std::prev(unheard);
        block.Resize(block.Frames() * size_t(from - position) / size_t(unheard->second - position));
    }
    sound.insert(sound.end(), std::move_iterator(held.begin()), std::move_iterator(unheard));
    held.clear();
    changed.notify_all();
}

void TRecording::Stop(bool itemEnded)
{
    std::lock_guard hold(lock);
    std::ranges::move(std::exchange(held, {}), std::back_inserter(sound));
    if (itemEnded)
        shownUntil.reset();
    if (shownUntil && progress.Pictures > 0)
        std::erase_if(pictures, [this](const auto& picture) { return picture.Sample.Position > *shownUntil; });
    isStopped = true;
    hasItemEnded = itemEnded;
    changed.notify_all();
}

TRecordingProgress TRecording::Progress() const
{
    std::lock_guard hold(lock);
    TRecordingProgress now = progress;
    now.LeftOut += leftOut;
    return now;
}

void TRecording::WaitUntilOver()
{
    constexpr std::chrono::seconds patience(10);
    std::unique_lock hold(lock);
    while (!isOver && changed.wait_for(hold, patience, [&, before = steps] { return isOver || steps != before; })) { }
}

void TRecording::Work(IRecordingWriter& writer)
{
    MakeThreadPatient();
    QString failure;
    try {
        writer.Begin();
        while (WriteNext(writer)) { }
        std::unique_lock hold(lock);
        const bool itemEnded = hasItemEnded, wasTooSlow = isOverrun;
        const std::optional<Time> end = shownUntil;
        hold.unlock();
        if (end)
            writer.LeaveOutBehind(*end);
        writer.End(itemEnded);
        if (wasTooSlow)
            throw ECaptureFailure::OfRest(writer.Progress().FileName, tooSlow);
        if (const QString name = writer.Progress().FileName; !name.isEmpty())
            CheckArrived(name);
    } catch (const ECaptureFailure& error) {
        failure = error.Text;
    } catch (const std::exception& error) {
        failure = ECaptureFailure::OfFile(writer.Progress().FileName, error.what()).Text;
    }
    std::lock_guard hold(lock);
    progress = writer.Progress();
    progress.Failure = failure;
    pictures.clear();
    coded.clear();
    sound.clear();
    isStopped = isOver = true;
    changed.notify_all();
}

// The first one isn't held, since the sound begins with it, nor are large ones for long.
bool TRecording::HasPictureToWrite() const
{
    const bool isHeld = shownUntil && !isStopped && progress.Pictures > 0 && pictureBytes <= mostPictureBytes / 2;
    return !pictures.empty() && (!isHeld || pictures.front().Sample.Position <= *shownUntil);
}

// All sound and coded pictures that wait, and one that is to be encoded. False: there will be no more.
bool TRecording::WriteNext(IRecordingWriter& writer)
{
    std::unique_lock hold(lock);
    progress = writer.Progress();
    steps++;
    changed.notify_all();
    changed.wait(hold, [this] { return isStopped || HasPictureToWrite() || !coded.empty() || !sound.empty(); });
    auto blocks = std::exchange(sound, {});
    auto packets = std::exchange(coded, {});
    soundBytes = codedBytes = 0;
    std::optional<TCapturedPicture> picture;
    if (HasPictureToWrite()) {
        picture = std::move(pictures.front());
        pictures.pop_front();
        pictureBytes -= picture->Bytes();
    }
    hold.unlock();

    for (auto& [block, position] : blocks)
        writer.WriteSound(std::move(block), position);
    for (TCodedPicture& packet : packets)
        writer.WriteCoded(std::move(packet));
    if (picture)
        writer.WritePicture(std::move(*picture));
    return picture || !packets.empty() || !blocks.empty();
}
