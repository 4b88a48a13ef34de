// How busy each processor of the machine was between the last two samples. On any thread.
#pragma once

int GetProcessorCount();
void SampleProcessorTimes();
int GetProcessorUsage(int index); // 0 to 100; 0 before the second sample, and for a processor that isn't there
