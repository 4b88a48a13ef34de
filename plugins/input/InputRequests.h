// What plug-ins may ask about files and titles, and the functions that they may ask for.
#pragma once

class TInputPlugIns;
class TPlugInMessages;
struct TPlayer;

void AddInputRequests(TPlugInMessages& messages, TPlayer& player, TInputPlugIns& plugIns);
