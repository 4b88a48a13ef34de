// Edits a pixel shader, tries it on the film and saves it among the others. Closed, it keeps its text, and the film
// has the chosen shaders again.
#pragma once

#include "widgets/Dialog.h"

class QPlainTextEdit;
struct TPlayer;

// The names of the files in the folder of shaders. They are read by a worker; `then` is dropped with `receiver`.
void ListShaderFiles(QObject& receiver, std::function<void(const QStringList&)> then);

class TShaderEditorForm : public TDialog {
public:
    static void ShowFor(TPlayer& player);

private:
    explicit TShaderEditorForm(TPlayer& player);
    void ListFiles();
    void Load(const QString& name);
    void Compile();
    void Save();
    void Write(const QString& name);

    TPlayer& player;
    QComboBox& file;
    QComboBox& profile;
    QPlainTextEdit* source;
    QPlainTextEdit* output;
    QString opened; // the file that was read or written last
    bool isOnFilm = false;
};
