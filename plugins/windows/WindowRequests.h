#pragma once

class TEmbedWindows;
class TPlugInMessages;
struct TPlayer;

// Plug-ins reach windows and pages by these, and learn how the skin looks.
void AddWindowRequests(TPlugInMessages& messages, TEmbedWindows& windows, const TPlayer& player);
