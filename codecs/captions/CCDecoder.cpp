// https://www.law.cornell.edu/cfr/text/47/79.101 "Closed caption decoder requirements for analog television receivers"
#include "codecs/captions/CCDecoder.h"

#include "codecs/captions/CaptionChoice.h"
#include "filterbase/SubtitleMessages.h"

#include <bit>

namespace {

constexpr qsizetype lastColumn = 100;
constexpr qsizetype mostLines = 301;

// Where the set of characters differs from ASCII.
constexpr std::pair<char, char16_t> ownCharacters[] = { { 0x2A, u'á' }, { 0x5C, u'é' }, { 0x5E, u'í' }, { 0x5F, u'ó' },
    { 0x60, u'ú' }, { 0x7B, u'ç' }, { 0x7C, u'÷' }, { 0x7D, u'Ñ' }, { 0x7E, u'ñ' }, { 0x7F, u'█' } };

// Two bytes each: 0x11, and from 0x30 on these.
constexpr QStringView specialCharacters = u"®°½¿™¢£♪à èâêîôû";

// Two bytes each too: 0x12 or 0x13, and from 0x20 on these. A plain letter, for simple decoders, comes before each.
constexpr QStringView foreignCharacters[] = { u"ÁÉÓÚÜü‘¡*’—©℠•“”ÀÂÇÈÊËëÎÏïÔÙùÛ«»",
    u"ÃãÍÌìÒòÕõ{}\\^_|~ÄäÖöß¥¤¦ÅåØø┌┐└┘" };
static_assert(foreignCharacters[0].size() == 32 && foreignCharacters[1].size() == 32);

QChar CharacterOf(int code)
{
    for (const auto& [own, character] : ownCharacters) {
        if (own == code)
            return character;
    }
    return QChar(code);
}

bool HasOddParity(uint8_t byte) { return std::popcount(byte) % 2 == 1; }

// The second byte of the codes that begin with 0x14.
enum TControl {
    ResumeLoading = 0x20,
    RollUpTwo = 0x25,
    RollUpFour = 0x27,
    ResumeDirect = 0x29,
    EraseDisplayed = 0x2C,
    CarriageReturn = 0x2D,
    EraseNotDisplayed = 0x2E,
    EndOfCaption = 0x2F
};

} // namespace

struct TCCDecoder::TState {
    const std::shared_ptr<ISubtitleReceiver> Receiver;
    const TClosedCaptionOptions& Options;
    const std::optional<TClosedCaptionOptions::TChoice> ShownFor;

    QStringList Lines = {}; // being written
    int LastCode = 0;
    int RowsAtOnce = 0;     // of captions that are seen while they are written
    bool IsLoading = false; // of others it is known that they are written first
    bool IsChanged = false;
    QString Shown = {}; // and nothing has ended it
    Time ShownSince = 0, Now = 0;
    bool HasSought = false;
    std::vector<Time> Left = {}; // where seeks ended a caption that may stand longer

    void MoveTo(Time time);
    void Handle(uint8_t first, uint8_t second);
    void Control(int code);
    void BeginMode(int rowsAtOnce);
    void Write(QChar character);
    void Exchange(QChar last);
    void BreakLine();
    void Show();
    void Erase()
    {
        Lines.clear();
        IsChanged = false;
    }
    void End(Time at);
    void Send(const QString& text, Time at);
};

// Nobody reads the end of a caption that a seek leaves, so it ends where it was left. Who later reads on past that
// place sees it further.
void TCCDecoder::TState::MoveTo(Time time)
{
    const bool isInShown = time >= ShownSince && time <= Now;
    if (std::exchange(HasSought, false) && !isInShown) {
        if (!Shown.isEmpty())
            End(Left.emplace_back(Now + millisecond));
    } else if (!Shown.isEmpty()) {
        for (const Time place : Left) {
            if (place > Now && place <= time)
                Send(Shown, place);
        }
    }
    Now = time;
}

void TCCDecoder::TState::Handle(uint8_t first, uint8_t second)
{
    constexpr int channelBit = 0x08;
    const int one = first & 0x7F, two = second & 0x7F;
    const int code = first | second << 8;
    const bool isRepeated = code == std::exchange(LastCode, code); // codes come twice
    if (one >= 0x20) {
        Write(CharacterOf(one));
        if (two >= 0x20)
            Write(CharacterOf(two));
        return;
    }
    if (RowsAtOnce && IsChanged) // the word is whole
        Show();
    if (one < 0x10 || isRepeated)
        return;
    const int kind = one & ~channelBit;
    if (two >= 0x40) // a place on the screen
        BreakLine();
    else if (kind == 0x14)
        Control(two);
    else if (kind == 0x11 && two >= 0x20) // a change of style takes the place of a blank
        Write(two >= 0x30 ? specialCharacters[two - 0x30] : QChar(u' '));
    else if ((kind == 0x12 || kind == 0x13) && two >= 0x20)
        Exchange(foreignCharacters[kind - 0x12][two - 0x20]);
}

void TCCDecoder::TState::Control(int code)
{
    switch (code) {
    case ResumeLoading:
        BeginMode(0);
        break;
    case ResumeDirect:
        BeginMode(int(mostLines));
        break;
    case CarriageReturn:
        BreakLine();
        break;
    case EraseNotDisplayed:
        Erase();
        break;
    case EraseDisplayed:
        if (IsChanged && !IsLoading)
            Show();
        else
            End(Now);
        if (!IsLoading)
            Erase();
        break;
    case EndOfCaption:
        BeginMode(0);
        Show();
        Erase();
        break;
    default:
        if (code >= RollUpTwo && code <= RollUpFour)
            BeginMode(code - RollUpTwo + 2);
    }
}

void TCCDecoder::TState::BeginMode(int rowsAtOnce)
{
    if (!IsLoading && RowsAtOnce && !rowsAtOnce)
        Erase(); // it has been seen
    RowsAtOnce = rowsAtOnce;
    IsLoading = !rowsAtOnce;
}

void TCCDecoder::TState::Write(QChar character)
{
    if (Lines.isEmpty())
        Lines.append(QString());
    QString& line = Lines.back();
    line.truncate(lastColumn);
    line += character;
    IsChanged = true;
}

void TCCDecoder::TState::Exchange(QChar last)
{
    if (!Lines.isEmpty())
        Lines.back().chop(1);
    Write(last);
}

void TCCDecoder::TState::BreakLine()
{
    if (Lines.isEmpty() || Lines.back().isEmpty())
        return;
    if (RowsAtOnce && Lines.size() >= RowsAtOnce)
        Lines.removeFirst();
    if (Lines.size() <= mostLines) // the last takes what is too much, and isn't shown
        Lines.append(QString());
}

void TCCDecoder::TState::Show()
{
    IsChanged = false;
    QStringList lines = Lines.first(std::min(Lines.size(), mostLines));
    while (!lines.isEmpty() && lines.back().isEmpty())
        lines.removeLast();
    if (lines.isEmpty())
        return;
    Shown = lines.join(u'\r');
    ShownSince = Now;
    Send(Shown, Now);
}

void TCCDecoder::TState::End(Time at)
{
    if (!std::exchange(Shown, {}).isEmpty())
        Send(QChar(QChar::Nbsp), at);
}

void TCCDecoder::TState::Send(const QString& text, Time at)
{
    if (!Receiver || (ShownFor && Options.CaptionCCToSub != *ShownFor))
        return;
    Receiver->Receive(TSubtitleStreamInfoMsg { this, TSubtitleKind::Text, "CC" });
    Receiver->Receive(TSubtitleTextMsg { this, text, {}, int(at / millisecond) });
}

TCCDecoder::TCCDecoder(const TFilterContext& context, std::optional<TClosedCaptionOptions::TChoice> shownFor)
    : state(new TState { context.Subtitles, context.Options<TClosedCaptionOptions>(), shownFor })
{
}

TCCDecoder::~TCCDecoder() = default;

void TCCDecoder::ParsePacket(std::span<const uint8_t> block, std::optional<Time> at)
{
    constexpr size_t pairSize = 3, mark = 2; // each begins with a byte that says what it is
    enum { Header = 0x01, FirstField = 0xFF };
    state->MoveTo(at.value_or(state->Now));
    block = block.subspan(std::min(mark, block.size()));
    while (block.size() >= pairSize) {
        const bool beginsWithSecondField = block[0] == Header && !(block[2] & 0x80);
        if (block[0] == FirstField) {
            if (!HasOddParity(block[1]) || !HasOddParity(block[2]))
                return;
            state->Handle(block[1], block[2]);
        }
        const size_t size = block[0] == FirstField || beginsWithSecondField ? 2 * pairSize : pairSize;
        block = block.subspan(std::min(size, block.size()));
    }
}

void TCCDecoder::TakePairs(std::span<const uint8_t> triplets, Time at)
{
    constexpr int isValid = 4, kind = 3, firstField = 0;
    state->MoveTo(at);
    for (; triplets.size() >= 3; triplets = triplets.subspan(3)) {
        const bool isOurs = (triplets[0] & isValid) && (triplets[0] & kind) == firstField;
        if (isOurs && HasOddParity(triplets[1]) && HasOddParity(triplets[2]))
            state->Handle(triplets[1], triplets[2]);
    }
}

void TCCDecoder::Clear()
{
    state->End(state->Now);
    Reset();
}

void TCCDecoder::Reset()
{
    state->Erase();
    state->LastCode = 0;
    state->HasSought = true;
}
