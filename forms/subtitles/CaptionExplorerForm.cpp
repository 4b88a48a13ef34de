// The explorer's window, and what it shows. What is done with rows stands in CaptionExplorerActions.cpp.
#include "forms/subtitles/CaptionExplorerForm.h"

#include "commands/MenuTree.h"
#include "commands/Shortcuts.h"
#include "core/Colors.h"
#include "engine/CurrentSubtitles.h"
#include "engine/subtitles/SubtitleNames.h"
#include "forms/subtitles/CaptionEditor.h"
#include "forms/subtitles/CaptionList.h"
#include "forms/subtitles/ToolParts.h"
#include "forms/subtitles/TrackSaving.h"
#include "forms/tools/ChoiceDialogs.h"
#include "platform/text/FileName.h"
#include "platform/threads/Post.h"
#include "subtitles/CaptionOptions.h"
#include "widgets/Captions.h"
#include "widgets/Look.h"
#include "widgets/controls/PageControls.h"

#include <QAction>
#include <QBoxLayout>
#include <QComboBox>
#include <QFontDatabase>
#include <QLabel>
#include <QPlainTextEdit>
#include <QSpinBox>
#include <QSplitter>
#include <QToolButton>

// Tabs below a list, of which one can be dropped on another.
class TDraggedTabs : public TXPTabControl {
public:
    TDraggedTabs()
    {
        setShape(RoundedSouth);
        setExpanding(false);
        setDrawBase(false);
    }

    void ShowTabs(const QStringList& names, int chosen)
    {
        const QSignalBlocker quiet(this);
        while (count() > names.size())
            removeTab(count() - 1);
        for (int index = 0; index < names.size(); index++) {
            if (index == count())
                addTab({});
            if (const QString text = Literal(names[index]); text != tabText(index))
                setTabText(index, text);
        }
        setCurrentIndex(chosen);
        updateGeometry(); // a bar that isn't shown yet keeps that to itself
    }

    std::function<void(int from, int to)> Dropped;

private:
    void mousePressEvent(QMouseEvent* event) override
    {
        dragged = event->button() == Qt::LeftButton ? tabAt(event->position().toPoint()) : -1;
        TXPTabControl::mousePressEvent(event);
    }
    void mouseMoveEvent(QMouseEvent* event) override
    {
        setCursor(TargetOf(*event) >= 0 ? Qt::DragMoveCursor : Qt::ArrowCursor);
        TXPTabControl::mouseMoveEvent(event);
    }
    void mouseReleaseEvent(QMouseEvent* event) override
    {
        unsetCursor();
        TXPTabControl::mouseReleaseEvent(event);
        if (const int target = TargetOf(*event); target >= 0)
            Dropped(dragged, target);
        dragged = -1;
    }
    int TargetOf(const QMouseEvent& event) const
    {
        const int target = tabAt(event.position().toPoint());
        return dragged < 0 || target == dragged ? -1 : target;
    }

    int dragged = -1;
};

namespace {

constexpr int longestTabName = 20;
constexpr int standardFontSize = 9, standardRowHeight = 14, standardEditorHeight = 110;

constexpr struct TColorSetting {
    const char* Key;
    int Standard; // 0x00BBGGRR
    TMessage Hint;
} colorSettings[] = {
    { "CaptionExpColor1", 0, TMessage("CapExpBkgndColor", "배경색") },
    { "CaptionExpColor2", 0xFFFFFF, TMessage("CapExpTextColor", "글자색") },
    { "CaptionExpColor3", 0x40B3F2, TMessage("CapExpSelectColor", "현재 자막 색") },
};

QColor ColorOf(const TSettingsKey& settings, const TColorSetting& setting)
{
    return ColorOfSetting(settings.ReadOptionInteger(setting.Key, setting.Standard));
}

// Listing the fonts takes longer than all the rest of the window, so it waits until somebody turns to the box.
class TFontBox : public QComboBox {
private:
    void focusInEvent(QFocusEvent* event) override
    {
        if (count() == 1) {
            const QString chosen = currentText();
            QStringList families = QFontDatabase::families();
            families.removeIf([&](const QString& family) {
                return family == chosen || !QFontDatabase::isScalable(family)
                    || QFontDatabase::writingSystems(family) == QList { QFontDatabase::Symbol };
            });
            addItems(families);
        }
        QComboBox::focusInEvent(event);
    }
};

// The player reads into the track that it shows, and closes that one; a person means the one that is listed.
void ShowTrack(TPlayer& player, int number)
{
    player.Subtitles->Change([number](TSubtitleSet& set) { set.Slots[0].Source = number; });
}

// Wherever it shows.
void SaveTrack(TPlayer& player, const std::shared_ptr<TSubtitleTrack>& track, const QString& row)
{
    TTrackSaving(player, track, FileOfFilm(player), player.Subtitles->Set().SyncOffset).DoAs(row);
}

} // namespace

TCaptionExplorerForm::TCaptionExplorerForm(TPlayer& player)
    : TDialog("CaptionExplorerForm", "자막 탐색/편집", player.Window)
    , TPlayerListener(player.Listeners)
    , player(player)
    , settings(player.Settings->OpenArea())
    , editor(Named(new TCaptionEditor(player, this), "Panel5"))
    , splitter(new QSplitter(Qt::Vertical, this))
    , status(Named(new QLabel(this), "StatusBar1"))
{
    splitter->addWidget(MakeListPanel());
    splitter->addWidget(editor);
    splitter->setChildrenCollapsible(false);
    splitter->setHandleWidth(Look::RowGap);
    splitter->setStretchFactor(0, 1);
    editor->Edited = [this](TLinePlace place) { ShowEdited(place); };
    status->setProperty("IsData", true);
    status->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    status->setWordWrap(true);

    Rows().setContentsMargins(Look::RowGap, Look::RowGap, Look::RowGap, Look::RowGap);
    Rows().setSpacing(GroupGap);
    Rows().addLayout(MakeButtonBar());
    Rows().addLayout(MakeLookBar());
    Rows().addWidget(splitter, 1);
    Rows().addWidget(status);
    MakePopupMenu();
    RestorePlace(*this, settings, "CaptionExp", { 640, 520 });
    editor->setVisible(showsEditor->isChecked());
    RefreshTrackTabs();
    list->setFocus();
}

QLayout* TCaptionExplorerForm::MakeButtonBar()
{
    auto* bar = new QHBoxLayout;
    bar->setSpacing(BarGap);
    const auto button = [bar](const char* caption, TMessage hint, std::function<void()> click) {
        return &AddBarButton(*bar, caption, hint, std::move(click));
    };
    const auto menu = [&](const char* caption, TMessage hint, const QStringList& menus) {
        button(caption, hint, [=, this] { PopUp(menus, *findChild<QToolButton*>(hint.Key())); });
    };
    const auto toggle = [&](const char* caption, TMessage hint, bool isDown, std::function<void()> click) {
        QToolButton* made = button(caption, hint, std::move(click));
        made->setCheckable(true);
        connect(made, &QToolButton::toggled, [made](bool isOn) {
            QPalette lit;
            lit.setColor(QPalette::Button, Look::Lamp);
            lit.setColor(QPalette::ButtonText, Look::Ink);
            made->setPalette(isOn ? lit : QPalette());
        });
        made->setChecked(isDown);
        return made;
    };

    menu("M", TMessage("CapExpMenuCallStr", "자막 메뉴"), { "CaptionControlMenu" });
    menu("L", TMessage("CapExpLanguageMenu", "자막 언어"), { "CaptionLangMenu" });
    menu("V", TMessage("CapExpAdvSaveMenu", "자막 열기/저장"), { "CaptionReadMenu", "CaptionSaveMenu" });
    bar->addSpacing(GroupGap);
    follows = toggle("F", TMessage("CapExpAutoFindPos", "현재 자막 따라가기"),
        settings.ReadOptionBool("CaptionExpAuto", true), [this] {
            if (follows->isChecked())
                GoToCurrentLine();
        });
    button("G", TMessage("CapExpFindPos", "현재 자막으로 이동"), [this] { GoToCurrentLine(); });
    button("<", TMessage("CapPrevCaption", "이전 자막"), [this] { player.Menus->Click("N125"); });
    button(">", TMessage("CapNextCaption", "다음 자막"), [this] { player.Menus->Click("N126"); });
    bar->addSpacing(GroupGap);
    button("R", TMessage("CapExpResetSync", "싱크 초기화"), [this] { SetDelay(0); });
    button("S", TMessage("CapExpSetSyncPos", "선택한 자막을 현재 위치에 맞추기"), [this] { SetSyncFromSelection(); });
    button("[", TMessage("CapExp500PrevSync", "싱크 0.5초 당기기"), [this] { StepSync("N051", -500); });
    button("]", TMessage("CapExp500NextSync", "싱크 0.5초 밀기"), [this] { StepSync("N052", 500); });
    button("TS", TMessage("CapExpAllSyncAdj", "전체 싱크 조절..."), [this] { AskForShift(false); });
    button("SS", TMessage("CapExpSelSyncAdj", "선택한 자막 싱크 조절..."), [this] { AskForShift(true); });
    bar->addSpacing(GroupGap);
    button("A", TMessage("CapExpRepeatStart", "구간 반복 시작점으로 설정"), [this] { SetRepeatStart(); });
    button("B", TMessage("CapExpRepeatEnd", "구간 반복 종료점으로 설정"), [this] { SetRepeatEnd(); });
    button("ON", TMessage("CapExpRepeatToggle", "선택 영역 구간 반복 켜기/끄기"), [this] { RepeatSelection(); });
    button("/", TMessage("CapSubRepeat", "선택 영역 구간 반복"), [this] { RepeatSelection(); });
    bar->addSpacing(GroupGap);
    bar->addStretch();
    showsEditor = toggle("E", TMessage("CapExpSubEdit", "자막 편집 창 보이기/감추기"),
        settings.ReadBool("CaptionExpEditVisble"), [this] {
            editor->setVisible(showsEditor->isChecked());
            editor->ShowPosition();
        });
    return bar;
}

QLayout* TCaptionExplorerForm::MakeLookBar()
{
    auto* bar = new QHBoxLayout;
    bar->setSpacing(BarGap);
    for (const TColorSetting& setting : colorSettings) {
        AddBarButton(*bar, {}, setting.Hint, [this, &setting] {
            const auto use = [this, &setting](int color) {
                settings.WriteInteger(setting.Key, color);
                ApplyLook();
            };
            AskForColor(*this, ColorOf(settings, setting), use, setting.Hint);
        });
    }
    bar->addSpacing(GroupGap);

    auto* fonts = Hinted(new TFontBox, TMessage("CapExpSelectFont", "글꼴"));
    fonts->addItem(settings.ReadOptionString("CaptionFontName", font().family()));
    fonts->setMinimumContentsLength(18);
    fonts->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    connect(fonts, &QComboBox::textActivated, this, [this](const QString& family) {
        settings.WriteString("CaptionFontName", family);
        ApplyLook();
    });
    bar->addWidget(fonts);

    const auto number = [&](const char* key, int standard, int most, const char* unit, TMessage hint) {
        auto* spin = Hinted(new QSpinBox, hint);
        spin->setRange(8, most);
        spin->setSuffix(unit);
        spin->setValue(settings.ReadOptionInteger(key, standard));
        connect(spin, &QSpinBox::valueChanged, this, [this, key](int value) {
            settings.WriteInteger(key, value);
            ApplyLook();
        });
        bar->addWidget(spin);
    };
    number("CaptionFontSize", standardFontSize, 30, " pt", TMessage("CapExpFontSize", "글꼴 크기"));
    number("CaptionItemHeight", standardRowHeight, 50, " px", TMessage("CapExpCharHight", "줄 높이"));
    bar->addStretch();
    return bar;
}

QWidget* TCaptionExplorerForm::MakeListPanel()
{
    auto* panel = new QWidget(this);
    list = Named(new TCaptionList(panel), "ListBox1");
    list->Activated = [this](int row) { SeekToRow(row); };
    connect(list->selectionModel(), &QItemSelectionModel::currentRowChanged, this,
        [this](const QModelIndex& index) { editor->Load(list->PlaceOfRow(index.row())); });
    connect(list, &QAbstractItemView::clicked, this, [this] {
        if (editor->isVisible() && editor->isEnabled() && !HasSeveralSelected())
            editor->Memo().setFocus();
    });

    classTabs = Named(new TDraggedTabs, "CaptionClassTab");
    connect(classTabs, &TXPTabControl::currentChanged, this, [this](int tab) { ShowClass(tab - hasCombinedTab); });
    classTabs->Dropped = [this](int from, int to) {
        if (!track->Script && std::min(from, to) >= hasCombinedTab) {
            player.Subtitles->Change(
                [&](TSubtitleSet&) { MoveClass(*track, from - hasCombinedTab, to - hasCombinedTab); });
            ShowClass(to - hasCombinedTab);
        }
    };

    trackTabs = Named(new TDraggedTabs, "CaptionListTab");
    connect(trackTabs, &TXPTabControl::currentChanged, this, [this](int tab) {
        track = player.Subtitles->Set().Tracks.at(size_t(tab));
        RefreshLines();
    });
    trackTabs->Dropped = [this](int from, int to) {
        player.Subtitles->Change([&](TSubtitleSet& set) { MoveTrack(set, from, to); });
    };

    auto* column = new QVBoxLayout(panel);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(0);
    column->addWidget(list, 1);
    column->addWidget(classTabs);
    column->addSpacing(BarGap);
    column->addWidget(trackTabs);
    return panel;
}

void TCaptionExplorerForm::MakePopupMenu()
{
    const auto item = [this](const char* name, const char* caption, std::function<void()> click) {
        auto* action = Named(new QAction(caption, list), name);
        action->setSeparator(!click);
        if (click)
            connect(action, &QAction::triggered, std::move(click));
        list->addAction(action);
    };
    item("RepeatItem", "선택 영역 구간 반복", [this] { RepeatSelection(); });
    item("CopyItem", "선택 영역 자막 내용 복사", [this] { CopySelection(); });
    item("", "", {});
    item("SaveItem", "자막을 다른 이름으로 저장...", [this] { Save("N370"); });
    item("RebuildItem", "자막을 재구성해서 저장...", [this] { Save("N379"); });
    item("", "", {});
    item("FirstItem", "선택 영역의 처음으로 이동", [this] { GoToEndOfSelection(false); });
    item("LastItem", "선택 영역의 끝으로 이동", [this] { GoToEndOfSelection(true); });
    list->setContextMenuPolicy(Qt::ActionsContextMenu);
}

void TCaptionExplorerForm::Save(const char* row)
{
    if (auto* typed = qobject_cast<QSpinBox*>(focusWidget()))
        typed->interpretText(); // a time that waits for Enter
    SaveTrack(player, track, row);
}

void TCaptionExplorerForm::PopUp(const QStringList& menus, QWidget& button)
{
    TMenuNode all = Menu(menus.first(), {}, {});
    for (const QString& name : menus) {
        if (!all.Items.empty())
            all.Items.push_back(Line());
        const TMenuTree::TRow menu = player.Menus->FindFixed(name);
        for (TMenuNode row : menu ? menu->Items : TMenuNode::TRows()) {
            if (row.Click && name == u"CaptionSaveMenu")
                row.Click = [&player = player, track = track, id = row.Name] { SaveTrack(player, track, id); };
            else if (row.Click && name == u"CaptionReadMenu")
                row.Click = [&player = player, listed = trackTabs->currentIndex(), click = row.Click] {
                    ShowTrack(player, listed);
                    click();
                };
            all.Items.push_back(std::move(row));
        }
    }
    player.Menus->PopupSubMenuAt(all, &button);
}

void TCaptionExplorerForm::ApplyLook()
{
    QFont chosen = font();
    chosen.setFamily(settings.ReadOptionString("CaptionFontName", chosen.family()));
    chosen.setPointSize(std::clamp(settings.ReadOptionInteger("CaptionFontSize", standardFontSize), 8, 30));
    const auto color = [this](int index) { return ColorOf(settings, colorSettings[index]); };
    list->SetLook({ color(0), color(1), color(2) }, chosen,
        std::min(settings.ReadOptionInteger("CaptionItemHeight", standardRowHeight), 50));
    editor->Memo().setFont(chosen);
    for (const TColorSetting& setting : colorSettings) {
        QPixmap swatch(14, 14);
        swatch.fill(ColorOf(settings, setting));
        findChild<QToolButton*>(setting.Hint.Key())->setIcon(swatch);
    }
}

// The language file has set its fonts by now; the person's go before them.
void TCaptionExplorerForm::showEvent(QShowEvent* event)
{
    TDialog::showEvent(event);
    if (event->spontaneous())
        return;
    ApplyLook();
    const int editorHeight = settings.ReadOptionInteger("CaptionExpEditHeight", standardEditorHeight);
    splitter->setSizes({ std::max(1, splitter->height() - splitter->handleWidth() - editorHeight), editorHeight });
    Post(this, [this] { // only now the list has its height
        list->scrollToTop();
        list->ShowRow(ChosenRow());
    });
}

void TCaptionExplorerForm::ItemCloses() { editor->PutDown(); }

void TCaptionExplorerForm::StatesChanged()
{
    // Perhaps nothing was open that could close. Who has come since then waits for the film's file.
    if (player.Now.IsOpening && !editor->Memo().isReadOnly())
        editor->PutDown();
}

void TCaptionExplorerForm::LanguageChanged()
{
    ApplyLook();
    RefreshTrackTabs();
}

void TCaptionExplorerForm::done(int result)
{
    StorePlace(*this, settings, "CaptionExp");
    settings.WriteBool("CaptionExpAuto", follows->isChecked());
    settings.WriteBool("CaptionExpEditVisble", showsEditor->isChecked());
    if (showsEditor->isChecked())
        settings.WriteInteger("CaptionExpEditHeight", editor->height());
    TDialog::done(result);
}

// The keys that no field has taken work the player; while a line is being edited, only those with Alt. Plain letters do
// nothing: who types them seeks a word, or means the editor.
void TCaptionExplorerForm::keyPressEvent(QKeyEvent* event)
{
    const int key = event->key();
    const bool isOwn = (key >= Qt::Key_0 && key <= Qt::Key_9) || key == Qt::Key_Return || key == Qt::Key_Enter
        || key == Qt::Key_Home || key == Qt::Key_End || key == Qt::Key_Up || key == Qt::Key_Down
        || key == Qt::Key_PageUp || key == Qt::Key_PageDown;
    const bool isLetter = !event->text().isEmpty() && event->text()[0].isLetter()
        && !(event->modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier));
    if (key == Qt::Key_Escape && editor->IsEditing())
        list->setFocus();
    else if (key == Qt::Key_Escape)
        close();
    else if (event->matches(QKeySequence::Save)) { // elsewhere these keys stop the film
        if (!IsKeyHeld())
            Save("N124");
    } else if (event->matches(QKeySequence::Undo) && !editor->IsEditing())
        UndoLines();
    else if (isOwn || (editor->IsEditing() && !(event->modifiers() & Qt::AltModifier)) || isLetter)
        return;
    else if (event->matches(QKeySequence::Copy)) // elsewhere it copies the picture, and Ctrl+A saves it
        CopySelection();
    else if (event->matches(QKeySequence::SelectAll))
        list->selectAll();
    else
        player.Shortcuts->Press(ShortCutOf(*event));
}

// ---- what it shows --------------------------------------------------------------------------------

void TCaptionExplorerForm::RefreshTrackTabs()
{
    std::unique_lock hold(SubtitleLock());
    const TSubtitleSet& set = player.Subtitles->Set();
    const auto& current = set.Tracks[size_t(set.CurrentNumber())];
    if (std::exchange(playersTrack, current).lock() != current || std::ranges::count(set.Tracks, track) == 0)
        track = current;
    QStringList names, captions;
    for (const auto& each : set.Tracks) {
        const QString name = names.emplace_back(ReadableNames(TrackName(*each)));
        captions << (name.size() > longestTabName ? name.left(longestTabName) + "..." : name);
    }
    hold.unlock();

    trackTabs->ShowTabs(captions, int(std::ranges::find(set.Tracks, track) - set.Tracks.begin()));
    for (int tab = 0; tab < names.size(); tab++)
        trackTabs->setTabToolTip(tab, names[tab] == captions[tab] ? QString() : names[tab]);
    RefreshLines();
}

TCaptionExplorerForm::TClassChoice TCaptionExplorerForm::ClassChoice() const
{
    std::lock_guard hold(SubtitleLock());
    return { track.get(), std::max(0, track->CurrentClass()), player.Options<TCaptionOptions>().PutAllLang };
}

void TCaptionExplorerForm::RefreshLines()
{
    std::unique_lock hold(SubtitleLock());
    hasCombinedTab = track->GetClassCount() > 1 && track->Kind == TSubtitleTrack::TextLines;
    QStringList names(hasCombinedTab, TMessage("CaptionTotalName", "전체"));
    for (int index = 0; index < track->GetClassCount(); index++)
        names << ClassName(*track, index);
    const int tab = list->ShownClass() + hasCombinedTab;
    const bool staysOnTab = std::exchange(classChoice, ClassChoice()) == ClassChoice() && tab >= 0
        && tab < std::max<int>(1, int(names.size()));
    hold.unlock();

    editor->ShowTrack(track);
    classTabs->ShowTabs(names, tab);
    if (!staysOnTab)
        return ShowClass(hasCombinedTab && classChoice.AllClasses ? TCaptionList::allClasses : classChoice.Class);
    list->ShowLines(track, list->ShownClass(), player.Subtitles->Set().SyncOffset);
    list->MarkCurrentLines(FilePositionMs(player));
    UpdateSyncStatus();
}

void TCaptionExplorerForm::ShowClass(int index)
{
    const QSignalBlocker quiet(classTabs);
    list->selectionModel()->clear(); // it may finish a letter, and that marks the old tab again
    classTabs->setCurrentIndex(index + hasCombinedTab);
    list->ShowLines(track, index, player.Subtitles->Set().SyncOffset);
    list->scrollToTop();
    editor->Load({ index, -1 });
    GoToCurrentLine();
    UpdateSyncStatus();
}

void TCaptionExplorerForm::ShowEdited(TLinePlace place)
{
    if (list->ShownClass() != place.Class && (list->ShownClass() != TCaptionList::allClasses || place.Line < 0))
        ShowClass(place.Class);
    list->Select({ place });
    editor->Load(place);
}

void TCaptionExplorerForm::UpdateSyncStatus()
{
    std::lock_guard hold(SubtitleLock());
    const int index = std::max(0, list->ShownClass());
    const int64_t global = player.Subtitles->Set().SyncOffset,
                  local = index < track->GetClassCount() ? track->Classes[size_t(index)].Offset : 0;
    const auto text = [](int64_t ms) { return SignedClockText(ms) + ", " + QString::number(ms) + "ms"; };
    status->setText(TMessage("CapExpSyncStatus", "전체: %s  +  이 언어: %s  =  싱크: %s")
                        .With(text(global), text(local), text(global + local)));
}

void TCaptionExplorerForm::GoToCurrentLine()
{
    list->MarkCurrentLines(FilePositionMs(player));
    if (const int row = list->CurrentRow(); row >= 0)
        list->Select({ list->PlaceOfRow(row) });
}

// Following never takes away what a person is working on: several selected rows, or the line in the editor.
void TCaptionExplorerForm::Heartbeat(bool)
{
    int before = list->CurrentRow();
    if (list->IsStale() || classChoice != ClassChoice()) {
        const bool isAtIt = before < 0 || ChosenRow() == before;
        RefreshLines();
        before = isAtIt ? ChosenRow() : list->CurrentRow(); // the choice moves with its line where others come in
    }
    if (editor->isVisible())
        editor->ShowPosition();
    list->MarkCurrentLines(FilePositionMs(player));
    const bool isBusy = editor->IsEditing() || HasSeveralSelected() || QApplication::activeModalWidget()
        || QApplication::activePopupWidget();
    if (follows->isChecked() && list->CurrentRow() != before && !isBusy)
        GoToCurrentLine();
}
