// The help that the player ships, for the browser. A distributor may name a page on the web in its place.
#pragma once

void OpenHelpPage();
