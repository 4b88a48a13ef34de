/*
 * Switches single picture filters on and demands either a changed picture or, where one still film
 * can't show the effect, a stored setting. The simple filters are taken from the program's own
 * tables, so a new one there is tested without a new row here. The shader rows go on through the
 * editor and the combination window, where files in the Shader folder, buttons and lists have to
 * agree.
 */
#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "plugins/PlugIns.h"
#include "plugins/pictures/DScalerPlugIns.h"
#include "tests/app/actions/Actions.h"
#include "tests/plugins/Modules.h"
#include "video/VideoOptions.h"
#include "video/filters/SimpleFilters.h"

#include <QComboBox>
#include <QPlainTextEdit>
#include <QPushButton>

// Gives the player's own settings by reference, so a Set in a preparation is what the filters see.
static TVideoFilterSettings& Filters(TTrial& trial) { return trial.Player.Options<TVideoFilterSettings>(); }

// The form must be showing and must hold a child of this class and name, because both results are
// dereferenced at once.
template <class Control> static Control& Find(TTrial& trial, const char* form, const char* name)
{
    return *trial.Shown(form)->findChild<Control*>(name);
}

static void TypeAShader(TTrial& trial)
{
    constexpr auto form = "ShaderEditorForm";
    // Puts the expression on the third line of the source and returns what the editor answers.
    const auto compile = [&](const QString& result) {
        Find<QPlainTextEdit>(trial, form, "Source")
            .setPlainText(
                "sampler s0 : register(s0);\nfloat4 main(float2 at : TEXCOORD0) : COLOR {\nreturn " + result + ";\n}");
        Find<QPushButton>(trial, form, "CompileButton").click();
        return Find<QPlainTextEdit>(trial, form, "Output").toPlainText();
    };
    const QString complaint = compile("mistake");
    EXPECT_TRUE(complaint.contains("mistake") && complaint.contains('3')) << complaint.toStdString();
    // This one turns the colours round, which gives the row's PictureChanges something to see
    // afterwards.
    EXPECT_EQ(compile("1 - tex2D(s0, at)"), "OK!");
    const auto save = [&](const char* name) {
        Find<QComboBox>(trial, form, "ShaderFile").setEditText(name);
        Find<QPushButton>(trial, form, "SaveButton").click();
    };
    const QString other = UserFolder() + "Shader/other.txt";
    MakeFolders(FolderOfFile(other));
    // Written behind the editor's back; the list has to offer other.txt once typed has been saved.
    WriteFile(other, "of before");
    save("typed");
    EXPECT_TRUE(Until([] { return ReadFile(UserFolder() + "Shader/typed.txt").value_or("").contains("1 - tex2D"); }));
    EXPECT_TRUE(Until([&] { return Find<QComboBox>(trial, form, "ShaderFile").findText("other.txt") >= 0; }));
    save("other"); // it asks first
    // The click has returned while the question is still open, so it can be found here and closed.
    // Closing counts as a no, and the old text must survive.
    QWidget* question = QApplication::activeModalWidget();
    EXPECT_TRUE(question && question->close());
    EXPECT_EQ(ReadFile(other), "of before");
}

static void ChooseAnEmptyCombination(TTrial& trial)
{
    MakeFolders(UserFolder() + "Shader");
    // The file has to exist before the combination window lists shaders. It paints everything red,
    // so its effect can't be missed.
    WriteFile(UserFolder() + "Shader/red.txt", "float4 main() : COLOR { return float4(1, 0, 0, 1); }");
    trial.Fire("VMR9PixelShaderMenu/_ShaderListMenu1");
}

static void AddAShader(TTrial& trial)
{
    auto& add = Find<QPushButton>(trial, "ShaderCombineForm", "AddButton");
    // The button can be used only after the window has something to add, so a click before that
    // would do nothing.
    EXPECT_TRUE(Until([&] { return add.isEnabled(); }));
    add.click();
    Find<QPushButton>(trial, "ShaderCombineForm", "OkButton").click();
}

static void ChooseAnOutsideFilter(TTrial& trial)
{
    // The folder is set before the filters are asked for. The loop then turns on the invert filter
    // and turns off each other one, so the change of picture has a single cause.
    trial.Player.Options<TVideoOptions>().DScalerFilterPath.Set(QFileInfo(Example("FLT_invert")).path());
    for (const auto& filter : trial.Player.PlugIns->DScaler->Filters())
        trial.Player.PlugIns->DScaler->Enable(*filter, filter->Path == Example("FLT_invert"));
}

static const TActions actions("PictureFilterRows", [] {
    // N205 is fired here and again by the row, and the mode must be 2 after both: switching must
    // not lose the mode that was set.
    const auto oneMode = [](TTrial& t) {
        Filters(t).SharpenMode.Set(2);
        t.Fire("N205");
    };
    // Motion blur and the automatic brightness need pictures in a row, or dark ones, as others below.
    QString simple = "N114 N203";
    // The braces around the second list leave the type to the first, so both tables go through one
    // loop as spans.
    for (const auto filters : { std::span<const TSimpleFilter>(SimpleFilters::plain), { SimpleFilters::special } }) {
        for (const TSimpleFilter& filter : filters) {
            // These two have rows of their own below, which ask for the stored setting instead of
            // a changed picture.
            if (filter.Row != QStringLiteral("N193") && filter.Row != QStringLiteral("N128"))
                simple += u' ' + QString(filter.Row);
        }
    }
    return TActions::TTable {
        { simple, Film, PictureChanges() },
        { "N180 N170 Warsharpen1 N204 N207 AddNoise1", Film, PictureChanges() },
        { "N205", Film, Becomes([](TTrial& t) { return Filters(t).SharpenMode == 2; }), oneMode },
        { "DScaler1", Film, PictureChanges(), ChooseAnOutsideFilter },
        { "N357", Film, PictureChanges(), [](TTrial& t) { Filters(t).LumOffsetX.Set(8); } },
        // These need pictures in a row, or dark ones; the filters' own tests show what they do.
        { "N193", Film, Stores("MotionBlur") },
        { "N163", Film, Stores("Denoise") },
        { "N3D4", Film, Stores("Denoise3DUse") },
        { "N128", Film, Stores("AutoLevelFilter") },
        { "VMR92D3DOnly1", Film, Then(TypeAShader, PictureChanges()) },
        { "N15", Film, Then(AddAShader, PictureChanges()), ChooseAnEmptyCombination },
    };
});
