#pragma once

class TEmbedWindows;
class TPlugInMessages;
struct TPlayer;

// By which plug-ins reach windows and pages, and learn how the skin looks.
void AddWindowRequests(TPlugInMessages& messages, TEmbedWindows& windows, const TPlayer& player);
