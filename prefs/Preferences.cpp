#include "prefs/Preferences.h"

#include "engine/Player.h"
#include "forms/information/Information.h"
#include "prefs/ConfigForm.h"

TPreferences::TPreferences(TPlayer& player)
    : TPlayerListener(player.Listeners)
    , player(player)
{
    player.Preferences = this;
    player.Information->ShowSoundDecoder = [this] { Show("AudioCodecPropForm"); };
}

TPreferences::~TPreferences()
{
    delete form;
    player.Preferences = nullptr;
}

TConfigForm& TPreferences::Show(const QString& page)
{
    if (!IsShown()) {
        delete form; // one that was closed a moment ago
        form = new TConfigForm(player);
        QObject::connect(form, &QDialog::finished, form, [this] { lastPage = form->PageName(); });
    }
    form->ShowBeside();
    if (!page.isEmpty() || form->PageName().isEmpty())
        form->ShowPage(page.isEmpty() ? lastPage : page);
    return *form;
}

bool TPreferences::IsShown() const { return form && form->isVisible(); }

void TPreferences::SettingsReplaced()
{
    if (form)
        form->FillOptionProfileCombo();
}

void TPreferences::LanguageChanged()
{
    if (form)
        form->close();
}
