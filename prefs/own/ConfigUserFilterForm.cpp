#include "prefs/own/ConfigUserFilterForm.h"

#include "core/texts/MessageTable.h"
#include "engine/Player.h"
#include "engine/builder/registered/FilterEnum.h"

#include <QComboBox>
#include <QHBoxLayout>
#include <QLineEdit>
#include <QRegularExpressionValidator>

namespace {

// By TFakeFilter::TLoadType.
constexpr TMessageArray uses { "CfgFilterUseMsg", "다른 필터보다 먼저", "쓰지 않음", "정한 우선순위로",
    "파일을 직접 읽음" };

// "mkv, avi" as the list wants it: ".MKV .AVI".
QString WithDots(const QString& typed)
{
    static const QRegularExpression separators("[ ,;]+");
    QStringList extensions = typed.toUpper().split(separators, Qt::SkipEmptyParts);
    for (QString& each : extensions)
        each = '.' + each.section('.', -1);
    return extensions.join(' ');
}

} // namespace

TConfigUserFilterForm::TConfigUserFilterForm(TPlayer& player, TPageRows rows)
    : TFilterListForm(player, rows, UserFilterList(*player.Settings))
    , use(new QComboBox(this))
    , merit(new QLineEdit(this))
    , extensions(new QLineEdit(this))
{
    static const QRegularExpression hexadecimal("[0-9A-Fa-f]{0,8}");
    const auto add = [this](const char* name, const QString& label, QWidget& control) {
        control.setObjectName(name);
        auto* line = new QHBoxLayout;
        line->addWidget(&control);
        AddField(name, label, *line);
    };
    use->setProperty("IsData", true);
    for (int each = 0; each < uses.GetCount(); each++)
        use->addItem(uses[each]);
    merit->setValidator(new QRegularExpressionValidator(hexadecimal, merit));
    extensions->setPlaceholderText(".MKV .AVI");
    add("Use", "쓰는 방법", *use);
    add("Merit", "우선순위 (16진수)", *merit);
    add("Extensions", "읽을 확장자", *extensions);
    connect(use, &QComboBox::activated, this,
        [this](int chosen) { Change([chosen](TFakeFilter& filter) { filter.LoadType = chosen; }); });
    connect(merit, &QLineEdit::editingFinished, this,
        [this] { Change([this](TFakeFilter& filter) { filter.Merit = int(HexToInt(merit->text())); }); });
    connect(extensions, &QLineEdit::editingFinished, this,
        [this] { Change([this](TFakeFilter& filter) { filter.ext = WithDots(extensions->text()); }); });
    ShowSelected();
}

void TConfigUserFilterForm::Change(const std::function<void(TFakeFilter&)>& how)
{
    TFakeFilter* selected = Selected();
    if (!selected)
        return;
    TFakeFilter changed = *selected;
    how(changed);
    if (changed == *selected)
        return;
    *selected = changed;
    StoreList();
    ShowSelected();
}

void TConfigUserFilterForm::ShowSelected()
{
    const TFakeFilter* filter = Selected();
    const int way = filter ? filter->LoadType : -1;
    const auto enable = [this](QWidget& control, bool isOn) {
        control.setEnabled(isOn);
        findChild<QWidget*>(control.objectName() + "Label")->setEnabled(isOn);
    };
    enable(*use, filter);
    enable(*merit, way == TFakeFilter::WithMerit);
    enable(*extensions, way == TFakeFilter::Source);
    use->setCurrentIndex(way);
    merit->setText(filter ? MeritToHex(uint32_t(filter->Merit)) : QString());
    extensions->setText(filter ? filter->ext : QString());
}

QString TConfigUserFilterForm::About(const TFakeFilter& filter) const
{
    const QString way = uses[filter.LoadType];
    return filter.LoadType == TFakeFilter::WithMerit ? way + ": " + MeritToHex(uint32_t(filter.Merit))
        : filter.LoadType == TFakeFilter::Source     ? way + ": " + (filter.ext.isEmpty() ? "*" : filter.ext)
                                                     : way;
}

std::optional<TFakeFilter> TConfigUserFilterForm::Entry(TFakeFilter filter) const
{
    filter.LoadType = TFakeFilter::Preferred;
    return filter;
}
