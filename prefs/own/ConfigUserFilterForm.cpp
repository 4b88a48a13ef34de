#include "prefs/own/ConfigUserFilterForm.h"

#include "core/texts/MessageTable.h"
#include "engine/Player.h"
#include "engine/builder/registered/FilterEnum.h"

#include <QComboBox>
#include <QHBoxLayout>
#include <QLineEdit>
#include <QRegularExpressionValidator>

namespace {

// The order is that of TUserFilter::TLoadType.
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
        [this](int chosen) { Change([chosen](TUserFilter& filter) { filter.LoadType = chosen; }); });
    connect(merit, &QLineEdit::editingFinished, this,
        [this] { Change([this](TUserFilter& filter) { filter.Merit = int(HexToInt(merit->text())); }); });
    connect(extensions, &QLineEdit::editingFinished, this,
        [this] { Change([this](TUserFilter& filter) { filter.ext = WithDots(extensions->text()); }); });
    ShowSelected();
}

void TConfigUserFilterForm::Change(const std::function<void(TUserFilter&)>& how)
{
    TUserFilter* selected = Selected();
    if (!selected)
        return;
    TUserFilter changed = *selected;
    how(changed);
    if (changed == *selected)
        return;
    *selected = changed;
    StoreList();
    ShowSelected();
}

void TConfigUserFilterForm::ShowSelected()
{
    const TUserFilter* filter = Selected();
    const int way = filter ? filter->LoadType : -1;
    const auto enable = [this](QWidget& control, bool isOn) {
        control.setEnabled(isOn);
        findChild<QWidget*>(control.objectName() + "Label")->setEnabled(isOn);
    };
    enable(*use, filter);
    enable(*merit, way == TUserFilter::WithMerit);
    enable(*extensions, way == TUserFilter::Source);
    use->setCurrentIndex(way);
    merit->setText(filter ? MeritToHex(uint32_t(filter->Merit)) : QString());
    extensions->setText(filter ? filter->ext : QString());
}

QString TConfigUserFilterForm::About(const TUserFilter& filter) const
{
    const QString way = uses[filter.LoadType];
    return filter.LoadType == TUserFilter::WithMerit ? way + ": " + MeritToHex(uint32_t(filter.Merit))
        : filter.LoadType == TUserFilter::Source     ? way + ": " + (filter.ext.isEmpty() ? "*" : filter.ext)
                                                     : way;
}

std::optional<TUserFilter> TConfigUserFilterForm::Entry(TUserFilter filter) const
{
    filter.LoadType = TUserFilter::Preferred;
    return filter;
}
