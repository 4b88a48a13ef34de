/*
 * Gives keys to menu rows on two pages, one for the player's own sets of keys and one for global
 * keys. TKeyListForm holds the common path: a row is marked, Listen() starts waiting,
 * eventFilter() catches the key, and Give() checks it and takes it from other rows. The pages
 * differ in KeyOf(), WhyNot() and StoreKeys(). The first writes through Edit() to an ini file and
 * also handles remote buttons; the second writes to a settings key. Refresh() then shows what is
 * stored.
 */
#include "prefs/own/ConfigKeyForm.h"

#include "commands/CommandOptions.h"
#include "commands/MenuTree.h"
#include "commands/Shortcuts.h"
#include "core/settings/IniFile.h"
#include "core/texts/SharedTexts.h"
#include "engine/Player.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "platform/window/Keyboard.h"
#include "plugins/PlugIns.h"
#include "plugins/remote/RemoteControls.h"
#include "prefs/Effects.h"
#include "prefs/own/ProfileName.h"
#include "widgets/Dialog.h"
#include "widgets/MessageForm.h"

#include <QComboBox>
#include <QHBoxLayout>
#include <QHeaderView>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QTreeWidget>

namespace {

constexpr TMessage keyInputNameMsg { "KeyInputNameMsg", "단축키 모음 이름:" };
constexpr TMessage hotkeyTakenMsg { "GlobalHotkeyISExist", "다른 프로그램이 이미 쓰고 있는 단축키입니다." };
constexpr TMessage pressNow { "CfgPressKeyMsg", "지금 키를 누르세요. Esc는 취소합니다." };
constexpr TMessage takenQuestion { "CfgKeyTakenMsg", "%s 키는 \"%s\"에서 사용 중입니다. 가져올까요?" };
constexpr TMessage takenButton { "CfgButtonTakenMsg", "이 단추는 \"%s\"에서 사용 중입니다. 가져올까요?" };
constexpr TMessage fixedKey { "CfgKeyFixedMsg", "%s 키는 \"%s\"에서 사용 중이며 바꿀 수 없습니다." };
constexpr TMessage reservedKey { "CfgKeyReservedMsg", "%s 키의 동작은 \"키와 마우스\" 페이지에서 정합니다." };
constexpr TMessage typingKey { "CfgKeyTypesMsg",
    "%s 키는 다른 프로그램에서도 입력에 쓰입니다. Ctrl이나 Alt와 함께 누르세요." };
constexpr TMessage deleteQuestion { "CfgDeleteKeySetMsg", "\"%s\" 단축키 모음을 지울까요?" };
constexpr TMessage notSaved { "CfgKeysNotSavedMsg", "단축키를 저장할 수 없습니다.\n%s" };

enum { ActionColumn, KeyColumn };

QString PlainCaption(const TMenuNode& row) { return WithoutAccessMarks(CaptionOf(row)); }

TSettingsKey HotKeyList(const TPlayer& player) { return player.Settings->OpenArea().Open("GlobalHotkeyList"); }

// Says whether another program has the key. What the player holds itself may change its row.
bool IsTaken(const TSettingsKey& hotKeys, TShortCut key)
{
    const auto plain = CombinationOf(key);
    // A key found in the player's own list is not foreign, although a trial for it could fail
    // because the player itself holds it.
    const auto isIts = [&](const QString& row) { return hotKeys.ReadInteger(row) == key; };
    // The temporary HotKeys object exists for this test alone and is gone when the expression
    // ends.
    return plain && std::ranges::none_of(hotKeys.GetValueNames(), isIts) && !HotKeys({ *plain }, {}).HasAll();
}

} // namespace

// Called from the constructors of the pages, so that each decides what stands above and below the
// list.
void TKeyListForm::AddActions()
{
    tree = new QTreeWidget(this);
    tree->setObjectName("Actions");
    tree->setHeaderLabels({ "동작", "키" });
    tree->setUniformRowHeights(true);
    tree->header()->setStretchLastSection(false);
    tree->header()->setSectionResizeMode(ActionColumn, QHeaderView::Stretch);
    tree->setColumnWidth(KeyColumn, fontMetrics().horizontalAdvance("Shift+Ctrl+Alt+Num 00"));
    AddItems(player.Menus->Root(), *tree->invisibleRootItem());
    tree->installEventFilter(this);
    connect(tree, &QTreeWidget::itemActivated, this, [this] { Listen(true); });
    // Moving the mark ends the waiting, or the next key would go to a row the person hadn't chosen
    // for it.
    connect(tree, &QTreeWidget::currentItemChanged, this, [this] {
        Listen(false);
        MarkChanged();
    });
    auto* holder = new QHBoxLayout;
    holder->addWidget(tree);
    AddWide(*holder, true);

    auto* line = new QHBoxLayout;
    pressButton = &AddButton(*line, "PressButton", "키 지정...", [this] { Listen(true); });
    clearButton = &AddButton(*line, "ClearButton", "키 없음", [this] {
        // A key of 0 means none. Marked() can't be null here, as Listen() disables the button
        // while no command is marked.
        StoreKeys({ { Marked()->Name, 0 } });
        Refresh();
    });
    line->addWidget(prompt = new QLabel(this), 1);
    AddWide(*line);
    // Sets the first state of both buttons and the prompt, so it must follow their creation.
    Listen(false);
}

// Rows that lists make come and go, and have no place here.
void TKeyListForm::AddItems(const TMenuNode& menu, QTreeWidgetItem& parent)
{
    for (const TMenuNode& row : menu.Items) {
        // A key is stored under the row's name, so a command without one can't be listed. A menu
        // needs no name.
        if (row.IsLine() || row.List || (!row.IsMenu() && row.Name.isEmpty()))
            continue;
        auto item = std::make_unique<QTreeWidgetItem>(QStringList(PlainCaption(row)));
        AddItems(row, *item);
        // Tested after the children are in: a menu left with none is dropped, as is a command
        // without a caption. The unique_ptr then frees the item.
        if (row.IsMenu() ? item->childCount() == 0 : item->text(ActionColumn).isEmpty())
            continue;
        // Menus are left out, so Marked() gives null for them. The node's address is kept, so the
        // menu tree must not move its nodes while the page exists.
        if (!row.IsMenu())
            items.emplace_back(item.get(), &row);
        parent.addChild(item.release());
    }
}

const TMenuNode* TKeyListForm::Marked() const
{
    const auto found = std::ranges::find(items, tree->currentItem(), [](const auto& each) { return each.first; });
    return found == items.end() ? nullptr : found->second;
}

QStringList TKeyListForm::CaptionsOf(const std::function<bool(const TMenuNode&)>& test) const
{
    QStringList captions;
    for (const auto& [item, row] : items) {
        if (test(*row))
            captions += PlainCaption(*row);
    }
    // Several rows may share a caption, which is then named once.
    captions.removeDuplicates();
    return captions;
}

void TKeyListForm::Refresh()
{
    // KeyOf() asks the page at hand, so the column shows what is stored and not what was just
    // pressed.
    for (const auto& [item, row] : items)
        item->setText(KeyColumn, ShortCutToText(KeyOf(*row)));
    TBaseConfigForm::Refresh();
}

void TKeyListForm::Listen(bool isOn)
{
    pressButton->setEnabled(Marked());
    clearButton->setEnabled(Marked());
    // The event filter sits on the tree, which receives keys only while it has the focus; pressing
    // the button may have moved it away.
    if (isOn)
        tree->setFocus();
    // Without a marked command the page doesn't listen, so eventFilter() may use Marked()
    // unchecked.
    isListening = isOn && Marked();
    prompt->setText(isListening ? pressNow.Text() : QString());
}

bool TKeyListForm::eventFilter(QObject*, QEvent* event)
{
    // Once the focus has left, keys no longer arrive here, and the prompt would ask for one in
    // vain.
    if (isListening && event->type() == QEvent::FocusOut)
        Listen(false);
    if (!isListening || (event->type() != QEvent::KeyPress && event->type() != QEvent::ShortcutOverride))
        return false;
    // An accepted ShortcutOverride makes Qt deliver the key as a plain KeyPress; otherwise a key
    // that is already a shortcut would run its command.
    event->accept();
    // The override event comes first and is only swallowed; the press that follows counts. A press
    // for which ShortCutOf() gives 0 leaves the page listening.
    if (const TShortCut key = ShortCutOf(*static_cast<QKeyEvent*>(event)); key && event->type() == QEvent::KeyPress) {
        // Ends the waiting before Give(), which may open a message or a question.
        Listen(false);
        if (key != EscKey)
            Give(*Marked(), key);
    }
    // Keeps the tree from acting on the key itself, such as moving the mark with an arrow.
    return true;
}

void TKeyListForm::Give(const TMenuNode& row, TShortCut key)
{
    // A null answer means the key is allowed.
    if (const TMessage* why = WhyNot(key))
        return WideMessageDlg(why->With(ShortCutToText(key)), InformationMessage);

    // Holds the whole change: the new owner first, then a 0 for each row that loses the key. If
    // Open takes F5 from Reload, it is { Open, F5 }, { Reload, 0 }.
    TKeys keys { { row.Name, key } };
    QStringList owners;
    // The test gathers owners on the way and returns true only for a nameless row, so the search
    // normally runs through the whole tree. A nameless owner stops it, since nothing could be
    // stored to free its key.
    const TMenuTree::TRow nameless = player.Menus->FindIf([&](const TMenuNode& other) {
        if (other.Name == row.Name || KeyOf(other) != key)
            return false;
        keys.emplace_back(other.Name, 0);
        owners += PlainCaption(other);
        return other.Name.isEmpty();
    });
    // The search ended at the nameless row, so its caption is the last one gathered.
    if (nameless)
        return WideMessageDlg(fixedKey.With(ShortCutToText(key), owners.last()), InformationMessage);

    // The keys are copied, so the answer may come after Give() has returned.
    const auto store = [this, keys] {
        StoreKeys(keys);
        Refresh();
    };
    owners.removeDuplicates();
    if (owners.isEmpty())
        store();
    else
        WideAsk(this, takenQuestion.With(ShortCutToText(key), owners.join(", ")), store);
}

// ---- sets of keys ---------------------------------------------------------------------------------

TConfigKeyForm::TConfigKeyForm(TPlayer& player, TPageRows rows)
    : TKeyListForm(player, rows)
    , sets(new QComboBox(this))
{
    sets->setObjectName("KeySet");
    sets->setProperty("IsData", true);
    connect(sets, &QComboBox::activated, this, [this] {
        this->player.Shortcuts->SelectKeyMap(sets->currentData().toString());
        Refresh();
    });
    auto* line = new QHBoxLayout;
    line->addWidget(sets, 1);
    AddButton(*line, "NewButton", "새로...", [this] {
        InputQueryWide(this, window()->windowTitle(), keyInputNameMsg, {},
            [this](const QString& name) { MakeSet(name.trimmed()); });
    });
    deleteButton = &AddButton(*line, "DeleteButton", "지우기",
        [this] { WideAsk(this, deleteQuestion.With(sets->currentText()), [this] { DeleteSet(); }); });
    AddField("KeySet", "단축키 모음", *line);
    AddActions();
    AddRemote();
}

void TConfigKeyForm::Refresh()
{
    sets->clear();
    // The standard set has an empty string as its data, which is also the name that selects it.
    sets->addItem(Texts::KeyDefaultName, QString());
    for (const QString& name : player.Shortcuts->KeyMaps())
        sets->addItem(name, name);
    // MatchFixedString ignores case. An unknown name gives -1, which max() turns into 0, the
    // standard set.
    sets->setCurrentIndex(std::max(sets->findData(player.Shortcuts->KeyMap(), Qt::UserRole, Qt::MatchFixedString), 0));
    // The standard set at index 0 can't be deleted.
    deleteButton->setEnabled(sets->currentIndex() > 0);
    TKeyListForm::Refresh();
}

TShortCut TConfigKeyForm::KeyOf(const TMenuNode& row) const { return player.Shortcuts->ShortCutOfRow(row); }

const TMessage* TConfigKeyForm::WhyNot(TShortCut key) const
{
    // Without the modifier bits, Esc, the menu key and the browser keys are refused in any
    // combination. Enter is compared whole, so Ctrl+Enter stays free.
    const TShortCut plain = key & KeyBits;
    const bool isReserved =
        key == EnterKey || plain == EscKey || plain == MenuKey || plain == BrowserBackKey || plain == BrowserForwardKey;
    return isReserved ? &reservedKey : nullptr;
}

// ---- a remote control -------------------------------------------------------------------------------

void TConfigKeyForm::AddRemote()
{
    Edit11 = new QLineEdit(this);
    Edit11->setObjectName("Edit11");
    auto* line = new QHBoxLayout;
    line->addWidget(Edit11, 1);
    AddButton(*line, "GiveButton", "지정", [this] { GiveButton(); });
    connect(Edit11, &QLineEdit::returnPressed, this, &TConfigKeyForm::GiveButton);
    AddField("Edit11", "리모컨 단추", *line);
    // Comes last because MarkChanged() uses both the edit and the button made above.
    MarkChanged();

    // The function stays with the remotes and may outlive the page. QPointer becomes null then,
    // and false is returned, as it is for a hidden page.
    player.PlugIns->Remotes->Learner = [page = QPointer(this)](const QString& button) {
        const bool isShown = page && page->isVisible();
        if (isShown) {
            page->Edit11->setText(button);
            // With no row marked, the button's text has to wait for one.
            page->waitsForRow = !page->Marked();
        }
        return isShown;
    };
}

void TConfigKeyForm::MarkChanged()
{
    const TMenuNode* row = Marked();
    // While a button waits, marking a row must not overwrite its text.
    if (!waitsForRow)
        Edit11->setText(row ? player.Shortcuts->ButtonOf(*row) : QString());
    // Marking a command ends the waiting. A button that arrives unmarked sets the flag; the first
    // row marked keeps the text, and the next one shows its own button.
    waitsForRow &= !row;
    findChild<QWidget*>("GiveButton")->setEnabled(row);
}

// A button does one thing.
void TConfigKeyForm::GiveButton()
{
    if (!Marked())
        return;
    // Both are copied, since the question may be answered after the mark or the text has changed.
    const QString name = Marked()->Name, button = Edit11->text().trimmed();
    const QStringList owners = CaptionsOf([&](const TMenuNode& row) {
        // An empty text takes the button away from the row, so it has no other owners and needs no
        // question.
        return !button.isEmpty() && row.Name != name && player.Shortcuts->ButtonOf(row) == button;
    });
    if (owners.isEmpty())
        return StoreButton(name, button);
    WideAsk(this, takenButton.With(owners.join(", ")), [=, this] { StoreButton(name, button); });
}

void TConfigKeyForm::StoreButton(const QString& row, const QString& button)
{
    Edit([&, remote = player.Options<TCommandOptions>().RemoteKeySection()](TIniFile& file, const QString&) {
        // Takes the button from every row that has it, the target among them, before it is written
        // once below.
        for (const QString& owner : file.ReadSection(remote)) {
            if (file.ReadString(remote, owner).trimmed() == button)
                file.DeleteKey(remote, owner);
        }
        if (button.isEmpty())
            file.DeleteKey(remote, row);
        else
            file.WriteString(remote, row, button);
    });
    // Shows the button as Shortcuts now has it, which may differ from the typed text if saving
    // failed.
    MarkChanged();
}

// ---- the file ---------------------------------------------------------------------------------------

// The person's file begins as a copy of the shipped one.
bool TConfigKeyForm::Edit(const std::function<void(TIniFile&, const QString&)>& change)
{
    const QString name = "VTLKey.ini", own = UserFolder() + name;
    TIniFile file(own);
    // The file's name stands in the message unless UpdateFile() puts something else there.
    QString error = ReadableNames(own);
    const bool isRead = file.LoadValues();
    RemoveUnfinished(own);
    if (!FileExists(own))
        file.SetStrings(TIniFile(FindShipped(name)).GetStrings());
    // Works on the values in memory; the disk is untouched until UpdateFile().
    change(file, player.Options<TCommandOptions>().KeySection());
    // The order matters: a file that couldn't be read is never overwritten, and the folder is
    // there before the file is written.
    const bool isSaved = isRead && MakeFolders(UserFolder()) && file.UpdateFile(&error);
    if (!isSaved)
        WideMessageDlg(notSaved.With(error), ErrorMessage);
    // Runs after a failed save too, and before the callers refresh, because the list reads its
    // keys from Shortcuts.
    player.Shortcuts->ApplyKeyMap();
    return isSaved;
}

void TConfigKeyForm::StoreKeys(const TKeys& keys)
{
    Edit([&](TIniFile& file, const QString& section) {
        // A key of 0 is written as well and not deleted, so the row keeps a line of its own in the
        // section.
        for (const auto& [row, key] : keys)
            file.WriteString(section, row, ShortCutToText(key));
    });
}

// A new set of keys begins with those that hold now.
void TConfigKeyForm::MakeSet(const QString& name)
{
    const QString remote = player.Options<TCommandOptions>().RemoteKeySection();
    const auto copy = [&](TIniFile& file, const QString& section) {
        // A set named Sofa gets the section *Sofa for its keys and SofaVTLRemoteKey for its remote
        // buttons.
        file.WriteString(QString(u'*' + name), u"Name", name); // a section without a line isn't kept
        for (const QString& row : file.ReadSection(section)) {
            // The old set's Name line is skipped, or it would replace the new name written above.
            if (!row.isEmpty() && row != u"Name")
                file.WriteString(QString(u'*' + name), row, file.ReadString(section, row));
        }
        for (const QString& row : file.ReadSection(remote))
            file.WriteString(QString(name + "VTLRemoteKey"), row, file.ReadString(remote, row));
    };
    // The file is touched only after the name is accepted, and the set is selected only once it is
    // saved. The standard set's caption counts as taken.
    if (AcceptNewName(name, player.Shortcuts->KeyMaps() << Texts::KeyDefaultName) && Edit(copy))
        player.Shortcuts->SelectKeyMap(name);
    Refresh();
}

void TConfigKeyForm::DeleteSet()
{
    const QString remote = player.Options<TCommandOptions>().RemoteKeySection();
    const auto erase = [&](TIniFile& file, const QString& section) {
        file.EraseSection(section);
        file.EraseSection(remote);
    };
    // An empty name is the standard set, which isn't erased. The set must still be selected during
    // Edit(), which passes the section of the current one; the standard set follows after a
    // successful save.
    if (!player.Shortcuts->KeyMap().isEmpty() && Edit(erase))
        player.Shortcuts->SelectKeyMap({});
    Refresh();
}

// Only the shown set gets its defaults back.
void TConfigKeyForm::RestoreDefaults()
{
    Edit([this, remote = player.Options<TCommandOptions>().RemoteKeySection()](TIniFile& file, const QString& section) {
        file.EraseSection(remote);
        file.EraseSection(section);
        // A named set needs this line to survive with no keys of its own; the standard set has no
        // name to keep.
        if (const QString name = player.Shortcuts->KeyMap(); !name.isEmpty())
            file.WriteString(section, u"Name", name);
    });
    Refresh();
}

// ---- global keys ----------------------------------------------------------------------------------

TConfigHotKeyForm::TConfigHotKeyForm(TPlayer& player, TPageRows rows)
    : TKeyListForm(player, rows)
{
    AddActions();
}

TShortCut TConfigHotKeyForm::KeyOf(const TMenuNode& row) const
{
    // Nameless rows have nothing to store a key under. As they give 0, Give() never meets a fixed
    // key on this page.
    return row.Name.isEmpty() ? 0 : HotKeyList(player).ReadInteger(row.Name);
}

// What writes or moves in a text would reach no other program.
const TMessage* TConfigHotKeyForm::WhyNot(TShortCut key) const
{
    const auto plain = CombinationOf(key & KeyBits);
    // Qt numbers the characters first, then Esc up to PageDown, then keys such as F1. So A and
    // Home count as typing while F5 doesn't; Pause lies within the range but writes nothing.
    const bool types = plain && plain->key() <= Qt::Key_PageDown && plain->key() != Qt::Key_Pause;
    // Shift alone doesn't help, since Shift+A still types a letter; Ctrl+A is allowed.
    return types && !(key & (WithCtrl | WithAlt)) ? &typingKey : nullptr;
}

void TConfigHotKeyForm::StoreKeys(const TKeys& keys)
{
    const TSettingsKey list = HotKeyList(player);
    // Asked before anything is written: IsTaken() treats a key in the list as the player's own, so
    // afterwards it would find none taken.
    const bool isTaken = std::ranges::any_of(keys, [&](const auto& each) { return IsTaken(list, each.second); });
    for (const auto& [row, key] : keys) {
        if (key)
            list.WriteInteger(row, key);
        else
            list.DeleteValue(row);
    }
    // Told after the writes, so that the finished list is there to be read.
    Rows::TellParts(player);
    if (isTaken) // it is stored all the same, since the other program may end
        WideMessageDlg(hotkeyTakenMsg, WarningMessage);
}

void TConfigHotKeyForm::RestoreDefaults()
{
    // Removes the whole key, so the global keys of all rows go at once.
    player.Settings->OpenArea().DeleteKey("GlobalHotkeyList");
    Rows::TellParts(player);
    TKeyListForm::RestoreDefaults();
}
