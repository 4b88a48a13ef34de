#include "commands/ScreenMessages.h"

#include "commands/MessageOptions.h"
#include "commands/PictureText.h"
#include "core/Colors.h"
#include "platform/text/FileName.h"
#include "platform/text/Log.h"

constexpr int messageStays = 2000; // ms

TScreenMessages::TScreenMessages(TPlayer& player)
    : TPlayerListener(player.Listeners)
    , options(player.Options<TMessageOptions>())
{
}

IMessageWay& TScreenMessages::ChooseWay(bool forceControl) const
{
    if (Transform && Transform->IsThere() && !options.OverlayMessage)
        return *Transform;
    if (Presenter && Presenter->IsThere() && !forceControl)
        return *Presenter;
    return *Stage;
}

TScreenMessage TScreenMessages::Dress(const QString& text, const IMessageWay& way, bool isTitle) const
{
    const bool looksLikeTitle = isTitle && &way == Presenter.get();
    const int color = looksLikeTitle ? options.TitleMsgColor : options.StateMsgColor;
    const int lines = std::clamp<int>(options.MessageAutoSizeVal, 1, 1000);
    return {
        .Text = text,
        .Place = { options.MessageLeftPos,
            options.MessageTopPos + (&way == Transform.get() ? 0 : Stage->CoveredTop()) },
        .Color = ColorOfSetting(color),
        .FontName = options.MessageFontName,
        .FontSize = std::max<int>(1, options.MessageFontSize),
        .LineCount = options.MessageAutoSize ? (looksLikeTitle ? lines * 4 / 3 : lines) : 0,
    };
}

void TScreenMessages::ShowOsdMessage(const QString& newText, bool isTitle, bool forceControl)
{
    if (!Stage || Stage->IsSilent())
        return;
    Log("Says ", newText);
    if (Spoken)
        Spoken(newText);
    text = ReadableNames(newText).replace("\r\n", "\n").replace(u'\r', u'\n');
    sinceShown.start();
    Write(text, isTitle, forceControl);
    Stage->ShowInLabels(text);
}

void TScreenMessages::ShowState(const QString& newState)
{
    if (std::exchange(state, newState) != newState && Stage && !Stage->IsSilent() && !sinceShown.isValid())
        Write(state);
}

void TScreenMessages::Write(const QString& what, bool isTitle, bool forceControl)
{
    IMessageWay* way = options.VisibleMessage && !what.isEmpty() ? &ChooseWay(forceControl) : nullptr;
    if (IMessageWay* last = std::exchange(shownBy, way); last && last != way)
        last->Hide();
    if (way)
        way->Show(shown = Dress(what, *way, isTitle));
}

// A presenter that is replaced takes its layers along, and with them the answer to the choice that replaced it.
void TScreenMessages::PictureChanged()
{
    if (shownBy && shownBy == Presenter.get() && Presenter->IsThere())
        Presenter->Show(shown);
}

void TScreenMessages::Heartbeat(bool)
{
    if (!sinceShown.isValid() || !sinceShown.hasExpired(messageStays))
        return;
    sinceShown.invalidate();
    text.clear();
    Write(state);
    Stage->ShowInLabels({});
}
