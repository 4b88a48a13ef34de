#include "forms/information/Information.h"

#include "engine/Playback.h"
#include "engine/Player.h"
#include "filterbase/BuiltInFilters.h"
#include "forms/information/AboutForm.h"
#include "forms/information/AdvFilterInfoForm.h"
#include "forms/information/FileInfoForm.h"
#include "forms/information/GraphResultForm.h"
#include "forms/information/MediaInfoForm.h"
#include "playlist/FolderFiles.h"
#include "playlist/PlayList.h"
#include "widgets/PropertyPage.h"

namespace {

template <class Form> bool CloseOpenForm(const TPlayer& player)
{
    Form* form = OpenForm<Form>(*player.Window);
    return form && form->close();
}

TAdvFilterInfoForm& FilterWindow(TPlayer& player)
{
    auto* form = OpenForm<TAdvFilterInfoForm>(*player.Window);
    if (!form)
        form = new TAdvFilterInfoForm(player.Window);
    form->FillFilterInfoTree(*player.Playback->Graph());
    form->ShowBeside();
    return *form;
}

} // namespace

TInformation::TInformation(TPlayer& owner)
    : TPlayerListener(owner.Listeners)
    , player(owner)
{
    player.Information = this;
}

TInformation::~TInformation()
{
    delete OpenForm<TMediaInfoForm>(*player.Window); // it reads the player
    player.Information = nullptr;
}

bool TInformation::HasItem() const { return player.Playback->Graph() && !player.Now.IsOpening; }

void TInformation::ToggleFileInfo(int entry)
{
    if (CloseOpenForm<TFileInfoForm>(player))
        return;
    const bool hasCurrent = entry < 0;
    QStringList files;
    if (hasCurrent)
        files << player.Now.FileName;
    for (int i = 0; i < player.PlayList->Count(); i++)
        files << FileOfEntry(player.PlayList->GetEntryFileName(i));
    (new TFileInfoForm(std::move(files), hasCurrent, std::max(entry, 0), player.Window))->ShowBeside();
}

void TInformation::TogglePlayInfo()
{
    if (HasItem() && !CloseOpenForm<TMediaInfoForm>(player))
        (new TMediaInfoForm(player))->ShowBeside();
}

void TInformation::ToggleFilterInfo()
{
    if (HasItem() && !CloseOpenForm<TAdvFilterInfoForm>(player))
        FilterWindow(player);
}

void TInformation::ShowFilterSettings(const std::shared_ptr<Filter>& filter)
{
    if (!filter || !HasItem())
        return;
    if (filter->ClassId() == CLSID_FFAudioCodec)
        return ShowSoundDecoder();
    if (!ShowFilterPropertyPages(*filter, player.Window))
        FilterWindow(player).Select(*filter);
}

void TInformation::ShowReport(const TGraphReport& why)
{
    CloseOpenForm<TGraphResultForm>(player);
    (new TGraphResultForm(why, GetPlayInfoText(player).Lines, player.Window))->Show();
}

void TInformation::ShowAbout()
{
    if (!OpenForm<TAboutForm>(*player.Window))
        (new TAboutForm(player))->Show();
}

void TInformation::ItemOpened()
{
    CloseOpenForm<TGraphResultForm>(player); // it was about another item
    if (auto* form = OpenForm<TFileInfoForm>(*player.Window))
        form->TakeCurrent(player.Now.FileName);
}

void TInformation::ItemCloses()
{
    CloseOpenForm<TMediaInfoForm>(player);
    CloseOpenForm<TAdvFilterInfoForm>(player);
    CloseOpenForm<TPropertyPageForm>(player);
}

void TInformation::Heartbeat(bool isSlow)
{
    if (!isSlow || !HasItem())
        return;
    if (auto* form = OpenForm<TMediaInfoForm>(*player.Window))
        form->FillMediaInfoForm();
    if (auto* form = OpenForm<TAdvFilterInfoForm>(*player.Window))
        form->FillFilterInfoTree(*player.Playback->Graph());
}
