#pragma once

class QWidget;

// While it lives, the engine's question about a server's certificate is put by a message box.
class TCertificatePrompt {
public:
    explicit TCertificatePrompt(QWidget* window);
    ~TCertificatePrompt();
};
