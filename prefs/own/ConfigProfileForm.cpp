/*
 * Keeps named sets of options as subkeys of "OptionList", and edits the rules stored with the
 * marked one. Each change to the sets ends in StoreOrder, which numbers the keys and calls Mark;
 * that fills the list again, loads the rules and refreshes the page's rows. OptionsNamed puts the
 * loaded rules before the player's own options, so ordinary rows can edit them. An empty name
 * stands for the base profile throughout, which is row 0 of the list.
 */
#include "prefs/own/ConfigProfileForm.h"

#include "core/texts/SharedTexts.h"
#include "engine/Opening.h"
#include "engine/OptionPresets.h"
#include "engine/Playback.h"
#include "prefs/ConfigForm.h"
#include "prefs/Preferences.h"
#include "prefs/own/ProfileName.h"
#include "widgets/MessageForm.h"

#include <QGridLayout>
#include <QListWidget>
#include <QPushButton>

namespace {

constexpr TMessage namePrompt { "CfgInputConfigNameMsg", "설정 이름을 입력하세요." };
constexpr TMessage nameTaken { "CfgConfigNameExistMsg", "같은 이름의 설정이 이미 있습니다." };
constexpr TMessage nameTitle { "CfgConfigInfoMsg", "설정 이름" };
constexpr TMessage deleteQuestion { "CfgDeleteProfileMsg", "\"%s\" 설정을 지울까요?" };
constexpr TMessage badName { "CfgBadNameMsg", "이름에 \\ [ ] = 문자는 쓸 수 없습니다." };

// engine/OptionPresets.cpp goes by them.
struct TPresetRules : TOptionGroup {
    // The page's rows reach these by name through OptionsNamed, and IsInUse knows a rule by the
    // two leading underscores.
    TOption<bool> IsSelected { *this, "__ConfigListSelected", true };
    TOption<bool> UsesName { *this, "__BeforeOptionRestore", false };
    TOption<QString> Names { *this, "__BeforeOptionString", {} };
    TOption<bool> UsesSize { *this, "__AfterOptionRestore", false };
    TOption<int> Width { *this, "__AfterOptionWidth", 320 };
    TOption<int> Height { *this, "__AfterOptionHeight", 240 };
    TOption<int> Logic { *this, "__AfterOptionLogic", 0 };
    TOption<int> Condition { *this, "__AfterOptionCondi", 0 };
    TOption<bool> UsesCodec { *this, "__AfterOptionUseFCC", false };
    TOption<QString> Codecs { *this, "__AfterOptionFCCStr", {} };
    TOption<bool> UsesRate { *this, "__AfterOptionUseFPS", false };
    TOption<int> Rate { *this, "__AfterOptionFPSStr", 40 };
    TOption<bool> Reopens { *this, "__ReOpenOptionSelect", false };
};

TSettingsKey ListKey(const TPlayer& player) { return player.Settings->OpenIdentity().Open("OptionList"); }

bool IsCurrent(const TPlayer& player, const QString& name)
{
    // An empty name is compared as BasePreset, and case makes no difference.
    return CurrentOptionPreset(*player.Settings).compare(name.isEmpty() ? BasePreset : name, Qt::CaseInsensitive) == 0;
}

} // namespace

bool AcceptNewName(const QString& name, const QStringList& taken)
{
    // If a name is both bad and taken, the message is about the bad characters. An empty name is
    // turned down as well.
    const bool isBad = std::ranges::any_of(name, [](QChar each) { return QStringView(u"\\[]=").contains(each); });
    const bool isTaken = taken.contains(name, Qt::CaseInsensitive);
    if (isBad || isTaken)
        WideMessageDlg(isBad ? badName : nameTaken, WarningMessage);
    return !name.isEmpty() && !isBad && !isTaken;
}

TConfigProfileForm::TConfigProfileForm(TPlayer& player, TPageRows rows)
    : TBaseConfigForm(player)
    , list(new QListWidget(this))
{
    list->setObjectName("Profiles");
    list->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Ignored);
    connect(list, &QListWidget::itemActivated, this, &TConfigProfileForm::Choose);
    // A new mark runs the whole of Mark, since the rules and the buttons depend on it.
    connect(list, &QListWidget::currentRowChanged, this, [this] { Mark(Marked()); });

    auto* line = new QHBoxLayout;
    auto* first = new QVBoxLayout;
    auto* second = new QVBoxLayout;
    line->addWidget(list, 1);
    line->addLayout(first);
    line->addLayout(second);
    AddWide(*line);
    AddButton(*first, "ChooseButton", "사용", [this] { Choose(); });
    AddButton(*first, "NewButton", "새로...", [this] { AskForName({}, [this](const QString& name) { Make(name); }); });
    AddButton(*first, "CopyButton", "복사...",
        [this] { AskForName(Marked(), [this, from = Marked()](const QString& name) { Copy(from, name); }); });
    // The marked name is caught when the question is asked, so the answer applies to that profile
    // even if the mark has moved since. Copying and deleting do the same.
    const auto rename = [this] {
        AskForName(Marked(), [this, from = Marked()](const QString& name) { Rename(from, name); });
    };
    const auto remove = [this] {
        WideAsk(this, deleteQuestion.With(Marked()), [this, name = Marked()] { Delete(name); });
    };
    notForBase = { &AddButton(*second, "RenameButton", "이름 바꾸기...", rename),
        &AddButton(*second, "UpButton", "위로", [this] { MoveUp(); }),
        &AddButton(*second, "DeleteButton", "지우기", remove) };
    // Added here and not through the base constructor, so that the rows follow the list and its
    // buttons.
    AddRows(rows);
}

TConfigProfileForm::~TConfigProfileForm() = default;

// Row 0 is the base profile and -1 is no row; both give an empty name.
QString TConfigProfileForm::Marked() const { return list->currentRow() > 0 ? list->currentItem()->text() : QString(); }

// The first time, the list is empty and the profile in use gets the mark; after that the mark
// stays where it is.
void TConfigProfileForm::Refresh() { Mark(list->count() > 0 ? Marked() : CurrentOptionPreset(*player.Settings)); }

void TConfigProfileForm::Mark(const QString& wanted)
{
    const QStringList names = OptionPresetNames(*player.Settings);
    // Setting the row would otherwise emit currentRowChanged, which calls Mark again.
    const QSignalBlocker quiet(list);
    // Rows are reused and only surplus ones are deleted; the extra one is for the base profile.
    while (list->count() > names.size() + 1)
        delete list->takeItem(0);
    for (int row = 0; row <= names.size(); row++) {
        QListWidgetItem* item = row < list->count() ? list->item(row) : new QListWidgetItem(list);
        QFont font = list->font();
        // For row 0 the index is -1, so value() gives an empty name here and the default caption
        // below.
        font.setBold(IsCurrent(player, names.value(row - 1)));
        item->setText(names.value(row - 1, Texts::ConfigDefaultName));
        item->setFont(font);
    }
    // With names A and B, B is found at 1 and gets row 2. An unknown or empty name is found at -1
    // and falls to row 0.
    list->setCurrentRow(int(names.indexOf(wanted)) + 1);

    // A new group starts from the defaults, so nothing of the last marked profile lingers. It has
    // to be loaded before the base Refresh, which shows the values.
    rules = std::make_unique<TPresetRules>();
    if (!Marked().isEmpty())
        rules->Load(ListKey(player).Open(Marked()));
    for (QPushButton* button : notForBase)
        button->setEnabled(!Marked().isEmpty());
    TBaseConfigForm::Refresh();
}

std::vector<TOptionRow*> TConfigProfileForm::OptionsNamed(const QString& name) const
{
    if (rules) {
        if (const auto rule = std::ranges::find(rules->Rows(), name, &TOptionRow::Name); rule != rules->Rows().end())
            return { *rule };
    }
    return TBaseConfigForm::OptionsNamed(name);
}

// The base profile has no rules.
bool TConfigProfileForm::IsInUse(const TPageRow& row) const
{
    return !(Marked().isEmpty() && QLatin1String(row.Name).startsWith(u"__")) && TBaseConfigForm::IsInUse(row);
}

// ---- the buttons ----------------------------------------------------------------------------------

void TConfigProfileForm::AskForName(const QString& proposal, std::function<void(const QString&)> then)
{
    InputQueryWide(this, nameTitle, namePrompt, proposal, [this, then](const QString& typed) {
        // The base profile's two names count as taken too, since they aren't among the stored
        // names. Spaces around the typed name are dropped both for the test and for use.
        if (AcceptNewName(
                typed.trimmed(), OptionPresetNames(*player.Settings) << BasePreset << Texts::ConfigDefaultName))
            then(typed.trimmed());
    });
}

void TConfigProfileForm::Choose()
{
    if (!player.Opening->SelectOptionPreset(Marked(), true))
        WideMessageDlg(Texts::ErrorLoadConfigInfoMsg, ErrorMessage);
}

void TConfigProfileForm::Make(const QString& name)
{
    // Read before the new key exists, so that the name can't get into the list twice.
    const QStringList names = OptionPresetNames(*player.Settings) << name;
    const QVariantHash fresh = player.Preferences->FreshValues();
    for (auto value = fresh.begin(); value != fresh.end(); ++value)
        ListKey(player).Open(name).WriteValue(value.key(), *value);
    StoreOrder(names, name);
}

// Without its rules: two profiles would claim the same files.
void TConfigProfileForm::Copy(const QString& from, const QString& name)
{
    const QStringList names = OptionPresetNames(*player.Settings) << name;
    // Comes before the copying, so that the copy includes the levels stored here.
    player.Playback->StoreLevels();
    CopyRegistryTree(from.isEmpty() ? player.Settings->OpenIdentity().Open("OptionArea") : ListKey(player).Open(from),
        ListKey(player).Open(name));
    StoreOrder(names, name);
}

// What is in use is never deleted: the options would write it again.
void TConfigProfileForm::Rename(const QString& from, const QString& name)
{
    QStringList names = OptionPresetNames(*player.Settings);
    // Replaced in its place, so the profile keeps its position.
    std::ranges::replace(names, from, name);
    player.Playback->StoreLevels();
    // The old key stays for now: the new one has to be there before it is selected, and the old
    // one goes last.
    ListKey(player).MoveKey(from, name, false);
    if (IsCurrent(player, from))
        player.Opening->SelectOptionPreset(name, false);
    ListKey(player).DeleteKey(from);
    StoreOrder(names, name);
}

void TConfigProfileForm::Delete(const QString& name)
{
    // A profile in use gives way to the base one before its key is deleted.
    if (IsCurrent(player, name))
        player.Opening->SelectOptionPreset(BasePreset, true);
    ListKey(player).DeleteKey(name);
    StoreOrder(OptionPresetNames(*player.Settings), {});
}

void TConfigProfileForm::MoveUp()
{
    QStringList names = OptionPresetNames(*player.Settings);
    // With A, B, C and C marked, the order becomes A, C, B. The first profile stays, and so does
    // the base one, which is found at -1.
    if (const qsizetype at = names.indexOf(Marked()); at > 0)
        names.swapItemsAt(at, at - 1);
    StoreOrder(names, Marked());
}

void TConfigProfileForm::StoreOrder(const QStringList& names, const QString& marked)
{
    for (int order = 0; const QString& name : names)
        ListKey(player).Open(name).WriteInteger({}, order++);
    Mark(marked);
    // The cast gives null if the page is in some other window, and then there is no combo box to
    // fill.
    if (auto* form = dynamic_cast<TConfigForm*>(window()))
        form->FillOptionProfileCombo();
}
