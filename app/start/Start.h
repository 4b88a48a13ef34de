// The program from its start to its end.
#pragma once

int StartPlayer(int argc, char** argv);
