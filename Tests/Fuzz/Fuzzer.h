#pragma once

#include <QByteArrayList>

/// Inputs without a fault, for a start.
QByteArrayList validInputs();

/// Does with the input what the program would do. Whatever ends the process is a fault.
void use(const QByteArray &input);
