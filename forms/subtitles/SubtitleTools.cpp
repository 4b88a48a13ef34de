/*
 * Opens, finds and closes the subtitle windows, which are looked up among the main window's
 * dialogs rather than remembered here. The constructor also hooks the online search and the choice
 * of a file in an archive into the current subtitles, and the destructor takes both out again. The
 * search object is made at the first wanted search, reused for later ones and stopped when the
 * item closes.
 */
#include "forms/subtitles/SubtitleTools.h"

#include "engine/CurrentSubtitles.h"
#include "engine/Player.h"
#include "forms/subtitles/CaptionEditFpsForm.h"
#include "forms/subtitles/CaptionExplorerForm.h"
#include "forms/subtitles/CaptionFindThread.h"
#include "forms/subtitles/CaptionSearchForm.h"
#include "forms/subtitles/CaptionSyncForm.h"
#include "forms/subtitles/CompressedSubListForm.h"
#include "forms/subtitles/DirectSubtitleForm.h"

namespace {

template <class Form> void Toggle(TPlayer& player)
{
    if (Form* form = OpenForm<Form>(*player.Window))
        form->close();
    else
        (new Form(player))->ShowBeside();
}

template <class Form> void ShowOnce(TPlayer& player)
{
    if (!OpenForm<Form>(*player.Window))
        (new Form(player))->Show();
}

// The tools read the player, so they go before the main window does. Closing stores what they remember.
template <class... Forms> void DeleteForms(const QWidget& owner)
{
    // The list is a copy, so deleting a form while going through it does no harm.
    for (QDialog* form : owner.findChildren<QDialog*>(Qt::FindDirectChildrenOnly)) {
        // True if the dialog is of one of the listed kinds; the main window's other dialogs are
        // left alone.
        if ((dynamic_cast<Forms*>(form) || ...)) {
            form->close();
            // Deleted at once rather than by the event loop, which would come after the player has
            // been taken apart.
            delete form;
        }
    }
}

} // namespace

TSubtitleTools::TSubtitleTools(TPlayer& owner)
    : TPlayerListener(owner.Listeners)
    , player(owner)
{
    player.SubtitleTools = this;
    player.Subtitles->SearchOnline = [this] { return SearchOnline(); };
    player.Subtitles->ChooseInArchive = [this](const QStringList& names, std::function<void(const QString&)> then) {
        (new TCompressedSubListForm(names, player.Window, std::move(then)))->Show();
    };
}

TSubtitleTools::~TSubtitleTools()
{
    // The forms go first, while the hooks and the player's pointer to this object still work for
    // what their closing does.
    DeleteForms<TCaptionExplorerForm, TDirectSubtitleForm, TCaptionSyncForm, TCaptionEditFpsForm, TCaptionSearchForm,
        TCompressedSubListForm>(*player.Window);
    // Both hooks were set up by this object, and this one captures it, so they must not outlive
    // it.
    player.Subtitles->SearchOnline = {};
    player.Subtitles->ChooseInArchive = {};
    player.SubtitleTools = nullptr;
}

void TSubtitleTools::ToggleExplorer() { Toggle<TCaptionExplorerForm>(player); }

TCaptionExplorerForm* TSubtitleTools::Explorer() const { return OpenForm<TCaptionExplorerForm>(*player.Window); }

bool TSubtitleTools::ShiftSelection(int ms)
{
    TCaptionExplorerForm* explorer = Explorer();
    // False tells the caller that the shift is still to be done in another way.
    if (!explorer || !explorer->HasSeveralSelected())
        return false;
    explorer->ShiftSelectedLines(ms);
    return true;
}

void TSubtitleTools::ToggleDirectInput() { Toggle<TDirectSubtitleForm>(player); }

bool TSubtitleTools::HasDirectInput() const { return OpenForm<TDirectSubtitleForm>(*player.Window); }

void TSubtitleTools::ShowSyncDialog() { ShowOnce<TCaptionSyncForm>(player); }

void TSubtitleTools::ShowFrameRateDialog() { ShowOnce<TCaptionEditFpsForm>(player); }

void TSubtitleTools::ShowSearch() { ShowOnce<TCaptionSearchForm>(player); }

bool TSubtitleTools::SearchOnline()
{
    // False means that no search was started; true says only that one has begun, not that it found
    // anything.
    if (!TCaptionFindThread::IsWanted(player))
        return false;
    if (!finder)
        finder = std::make_unique<TCaptionFindThread>(player, [this] { ShowSearch(); });
    finder->Start();
    return true;
}

void TSubtitleTools::ItemCloses()
{
    if (finder)
        finder->Stop();
}
