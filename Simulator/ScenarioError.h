#pragma once

#include <QString>

/// What is wrong with a line, in words for who wrote it.
struct ScenarioError {
    QString problem;
};
