#include "Platform/Bundle.h"

#include <cstdio>

int main()
{
    std::printf("Gantrix %s: the windowless program\n", qPrintable(Platform::Bundle::version()));
    return 0;
}
