#pragma once

#include <QString>

#include <functional>

/// For an end at which the user can't be asked: the programming goes into an export file beside the document,
/// which itself stays as it was last saved.
namespace UnsavedWork
{

void keep();
/// The user was asked after all.
void forget();
/// The path of the file that an earlier run has left, once; empty when there is none.
QString takeKeptFile();

/// When the display is lost, Qt ends the process on the spot. The work is done before that, on the main
/// thread. With none, nothing is done any more.
void whenDisplayIsLost(std::function<void()> work);

} // namespace UnsavedWork
