#pragma once

#include <stop_token>

class QWidget;

// A question that a job has put goes with the job, when a person has gone on to another film.
void DropWhenStopped(QWidget& question, std::stop_token job);
