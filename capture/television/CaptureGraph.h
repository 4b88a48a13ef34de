// Builds the graph of a camera, a TV card or a digital tuner, down to its renderers. A part of the job that opens it.
#pragma once

struct TDeviceChoice;
struct TOpenJob;

// What failed is said by the job's `Fault`, in the words of the message table.
void BuildCaptureGraph(TOpenJob& job, const TDeviceChoice& choice);
void BuildBdaGraph(TOpenJob& job, const TDeviceChoice& choice); // of a digital one
