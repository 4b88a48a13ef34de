// The names by which a screen reader tells the fields of a dialog apart.
#pragma once

class QWidget;

void NameFields(QWidget& form); // after the labels in the first column of its tables
