#include "forms/tools/ShaderEditorForm.h"

#include "core/texts/MessageTable.h"
#include "engine/Player.h"
#include "engine/renderers/RendererSetup.h"
#include "forms/tools/FileQuestion.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "platform/threads/Background.h"
#include "video/VideoOptions.h"
#include "widgets/Memo.h"

#include <QComboBox>
#include <QFontDatabase>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QVBoxLayout>

namespace {

constexpr TMessage notRead { "ShaderNotRead", "%s 파일을 읽을 수 없습니다." };
constexpr TMessage needsName { "ShaderNeedsName", "파일 이름을 폴더 없이 입력하세요." };
constexpr TMessage saved { "ShaderSaved", "%s 파일로 저장했습니다." };

constexpr auto formName = "ShaderEditorForm";
constexpr auto usualProfile = u"ps_2_0";
constexpr auto example = R"(sampler s0 : register(s0);

float4 main(float2 at : TEXCOORD0) : COLOR
{
    float4 colour = tex2D(s0, at);
    return colour;
}
)";

QString ShaderFolder() { return QString::fromUtf16(TPresentation::shaderFolder) + '/'; }

// A file's first line may end in "=ps_3_0". Empty: it doesn't.
QString ProfileOf(const QString& source)
{
    const QString firstLine = source.section('\n', 0, 0);
    const qsizetype at = firstLine.indexOf(u"=ps");
    return at < 0 ? QString() : firstLine.sliced(at + 1).trimmed();
}

QString WithProfile(QString source, const QString& profile)
{
    if (const QString named = ProfileOf(source); !named.isEmpty())
        return source.replace(source.indexOf(u"=ps") + 1, named.size(), profile);
    return profile == usualProfile ? source : "// profile=" + profile + '\n' + source;
}

QPlainTextEdit* AddText(TDialog& dialog, const char* name, int stretch)
{
    auto* text = new TMemo(&dialog);
    text->setObjectName(name);
    text->setFont(QFontDatabase::systemFont(QFontDatabase::FixedFont));
    text->setTabChangesFocus(true);
    dialog.Rows().addWidget(text, stretch);
    return text;
}

} // namespace

void ListShaderFiles(QObject& receiver, std::function<void(const QStringList&)> then)
{
    const auto list = [] {
        QStringList names;
        for (const FileEntry& file : ListShipped(QString::fromUtf16(TPresentation::shaderFolder))) {
            if (!file.IsFolder && file.Name.endsWith(u".txt", Qt::CaseInsensitive))
                names << NameInFolder(file.Name);
        }
        return names;
    };
    RunInBackground(&receiver, list, std::move(then));
}

void TShaderEditorForm::ShowFor(TPlayer& player)
{
    auto* form = dynamic_cast<TShaderEditorForm*>(player.Window->findChild<QDialog*>(formName));
    if (!form)
        form = new TShaderEditorForm(player);
    form->ListFiles();
    form->ShowBeside();
}

TShaderEditorForm::TShaderEditorForm(TPlayer& player)
    : TDialog(formName, "픽셀 셰이더 편집기", player.Window)
    , player(player)
    , file(Choice("ShaderFile", "파일", {}, -1))
    , profile(Choice("Profile", "프로파일", { "ps_2_0", "ps_2_a", "ps_2_b", "ps_3_0" }, 0))
    , source(AddText(*this, "Source", 4))
    , output(AddText(*this, "Output", 1))
{
    setAttribute(Qt::WA_DeleteOnClose, false);
    file.setEditable(true);
    file.setInsertPolicy(QComboBox::NoInsert);
    file.setCompleter(nullptr);
    file.setProperty("IsData", true);
    source->setLineWrapMode(QPlainTextEdit::NoWrap);
    source->setPlainText(example);
    source->setMinimumSize(560, 260);
    source->setFocus();
    output->setReadOnly(true);
    Buttons({ { "CompileButton", "컴파일", Stay, [this] { Compile(); } },
        { "SaveButton", "저장", Stay, [this] { Save(); } }, { "CloseButton", "닫기", Cancel } });

    connect(&file, &QComboBox::textActivated, this, &TShaderEditorForm::Load);
    connect(this, &QDialog::finished, this, [this, &player] {
        if (std::exchange(isOnFilm, false))
            player.Renderers->Presentation.LoadPixelShaders(player.Options<TVideoOptions>().CurrentPixelShader);
    });
}

void TShaderEditorForm::ListFiles()
{
    ListShaderFiles(*this, [this](const QStringList& names) {
        const QString typed = file.currentText();
        file.clear();
        file.addItems(names);
        file.setCurrentIndex(file.findText(typed));
        file.setEditText(typed);
    });
}

void TShaderEditorForm::Load(const QString& name)
{
    RunInBackground(
        this, [name] { return ReadFile(FindShipped(ShaderFolder() + name), 1 << 20); },
        [this, name](const std::optional<QByteArray>& bytes) {
            output->setPlainText(bytes ? QString() : notRead.With(name));
            if (!bytes)
                return;
            opened = name;
            source->selectAll(); // so that undoing brings back what was typed
            source->insertPlainText(QString::fromUtf8(*bytes));
            source->moveCursor(QTextCursor::Start);
            profile.setCurrentIndex(std::max(profile.findText(ProfileOf(source->toPlainText())), 0));
        });
}

void TShaderEditorForm::Compile()
{
    isOnFilm = true;
    output->setPlainText(
        player.Renderers->Presentation.CompilePixelShader(0, source->toPlainText(), profile.currentText()));
}

void TShaderEditorForm::Save()
{
    QString name = file.currentText().trimmed();
    if (name.isEmpty() || name.contains('/')) {
        output->setPlainText(needsName);
        file.setFocus();
        return;
    }
    if (!name.endsWith(u".txt", Qt::CaseInsensitive))
        name += ".txt";
    file.setEditText(name);
    if (name != opened && file.findText(name) >= 0)
        AskToReplace(this, name, [this, name] { Write(name); });
    else
        Write(name);
}

void TShaderEditorForm::Write(const QString& name)
{
    const QString folder = UserFolder() + ShaderFolder();
    const auto write = [folder, name, bytes = WithProfile(source->toPlainText(), profile.currentText()).toUtf8()] {
        QString error;
        MakeFolders(folder);
        return WriteFile(folder + name, bytes, &error) ? std::nullopt : std::optional(error);
    };
    RunInBackground(this, write, [=, this](const std::optional<QString>& error) {
        const QString path = ReadableNames(folder + name);
        output->setPlainText(error ? path + ": " + *error : saved.With(path));
        opened = error ? opened : name;
        ListFiles();
        if (!error && !isOnFilm) // it may be one of the chosen files; a trial stays until the form is closed
            player.Renderers->Presentation.LoadPixelShaders(player.Options<TVideoOptions>().CurrentPixelShader);
    });
}
