// The texts that Qt itself puts into its dialogs, buttons and the menus of fields.
#pragma once

// They are Korean while our own texts are the built-in ones, and English with every language file.
void TranslateToolkit();
