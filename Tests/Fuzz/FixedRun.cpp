#include "Fuzzer.h"

#include <random>

namespace
{

QByteArray spoiled(QByteArray input, std::mt19937 &random)
{
    for (int change = 1 + random() % 4; change > 0 && !input.isEmpty(); --change) {
        const qsizetype at = random() % input.size();
        const qsizetype size = random() % (input.size() - at);
        switch (random() % 5) {
        case 0:
            input[at] = char(random());
            break;
        case 1:
            input[at] = char(input[at] ^ 1 << random() % 8);
            break;
        case 2:
            input.remove(at, size % 8);
            break;
        case 3:
            input.insert(random() % input.size(), input.mid(at, size));
            break;
        case 4:
            input.truncate(at);
            break;
        }
    }
    return input;
}

} // namespace

int main()
{
    std::mt19937 random(1);
    for (const QByteArray &input : validInputs()) {
        use(input);
        for (int i = 0; i < 5000; ++i)
            use(spoiled(input, random));
    }
    return 0;
}
