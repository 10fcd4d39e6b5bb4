#include "Fuzzer.h"

#include <QDir>
#include <QFile>

/// Lays the valid inputs into the folder that the search keeps its inputs in.
extern "C" int LLVMFuzzerInitialize(int *argc, char ***argv)
{
    const QString folder = (*argv)[*argc - 1];
    const QByteArrayList inputs = QDir(folder).exists() ? validInputs() : QByteArrayList();
    for (qsizetype i = 0; i < inputs.size(); ++i) {
        QFile file(folder + "/valid" + QString::number(i));
        if (file.open(QFile::WriteOnly))
            file.write(inputs[i]);
    }
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const char *data, size_t size)
{
    use(QByteArray(data, size));
    return 0;
}
