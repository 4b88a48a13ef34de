// The picture that a skin may lay along the left edge of a menu.
#pragma once

class QMenu;
class TSkinPackage;

void AddSideBar(QMenu& menu, TSkinPackage& skin, const char* fileName);
