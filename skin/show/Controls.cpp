#include "skin/show/Controls.h"

#include "core/ProcessorUsage.h"
#include "forms/tools/ChoiceDialogs.h"
#include "widgets/Notices.h"
#include "widgets/controls/CaptionBar.h"
#include "widgets/controls/CrawlingCredits.h"
#include "widgets/controls/CustomPaintControl.h"
#include "widgets/controls/PageControls.h"
#include "widgets/controls/Slider.h"
#include "widgets/controls/StatusTrackBar.h"

#include <QGridLayout>
#include <QPushButton>
#include <QTimer>

namespace {

class TShownControls : public QWidget {
public:
    TShownControls()
    {
        grid.addWidget(new TCaptionBar(this, "Small controls"), 0, 0, 1, 3);
        AddSliders();
        AddPages();
        AddMeter();
        AddButtons();
        resize(640, 480);
    }

private:
    void AddSliders()
    {
        auto *one = new QLabel(this), *two = new QLabel(this);
        auto* levels = new TLevelSlider(this, two, "%.0f to %.0f");
        levels->SetValue2(80);
        auto* upright = new TSlider(this, Qt::Vertical);
        upright->ShowSelRuler = true;
        upright->SetValue(30);
        grid.addWidget(new TStatusTrackBar(this, one, "%.1f s", 10), 1, 0);
        grid.addWidget(one, 1, 1);
        grid.addWidget(levels, 2, 0);
        grid.addWidget(two, 2, 1);
        grid.addWidget(upright, 1, 2, 3, 1);
    }

    void AddPages()
    {
        auto* credits = new TCrawlingCredits(this);
        credits->SetLines({ "A long time ago", "somebody dropped a film", "on a window" });
        auto* pages = new TXPPageControl(this);
        pages->addTab(credits, "Credits");
        pages->addTab(new QLabel("Another page"), "Other");
        grid.addWidget(pages, 3, 0, 1, 2);
        grid.setRowStretch(3, 1);
    }

    void AddMeter()
    {
        auto* meter = new TCustomPaintControl(this);
        meter->setMinimumHeight(24);
        meter->OnPaint = [meter](QPainter& painter) {
            QStringList loads;
            for (int i = 0; i < GetProcessorCount(); i++)
                loads += QString::number(GetProcessorUsage(i)) + " %";
            painter.drawText(meter->rect(), Qt::AlignCenter, loads.join("   "));
        };
        connect(&beat, &QTimer::timeout, meter, [meter] {
            SampleProcessorTimes();
            meter->update();
        });
        beat.start(2000);
        grid.addWidget(meter, 4, 0, 1, 3);
    }

    void AddButtons()
    {
        auto next = [this, column = 0](const char* text, std::function<void(QPushButton*)> click) mutable {
            auto* button = new QPushButton(text, this);
            connect(button, &QPushButton::clicked, this, [button, click] { click(button); });
            grid.addWidget(button, 5, column++);
        };
        next("Notice", [this](QPushButton*) { notices.ShowPopUp(); });
        next("Folder...", [this](QPushButton* button) {
            TBrowseFolderDialog { "Folder" }.Execute(this, [button](const QString& name) { button->setText(name); });
        });
        next("Icon...", [this](QPushButton* button) {
            TIconDialog {}.Execute(this, [button](const QString&, const QIcon& icon) { button->setIcon(icon); });
        });
    }

    QGridLayout grid { this };
    QTimer beat;
    TNotices notices;
};

} // namespace

std::unique_ptr<QWidget> ShowSmallControls()
{
    WearLook();
    auto window = std::make_unique<TShownControls>();
    window->show();
    return window;
}
