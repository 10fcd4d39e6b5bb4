#include "Platform/HID/PadModels.h"

#include <algorithm>
#include <array>
#include <utility>

namespace Platform
{

struct PadModel {
    struct Products {
        quint32 inputLength; ///< bytes, with the report's ID; 0 for any that holds the controls
        std::vector<quint32> ids;
    };
    struct Axis {
        HIDElementInfo kind;
        quint32 byte;
    };
    /// Where key 1, 2 and so on lie, in bits from the start of the report.
    using Keys = std::vector<quint32>;

    std::vector<Products> products;
    Keys keys;
    std::vector<Axis> axes = {};
    /// Older ones have keys where the newer have their flags, and take no questions.
    bool isOlder = false;
    quint32 reportID = 0;
    quint32 wheelPositionByte = 0; ///< where a wheel tells how it stands and not how it was turned
};

namespace
{

using Keys = PadModel::Keys;
constexpr quint32 noKey = ~0u;

constexpr HIDElementInfo axis(quint32 usage, qint32 minimum, qint32 maximum, bool relative = false,
                              quint32 size = 8)
{
    return {0, HIDElementType::Axis, 0x01, usage, minimum, maximum, size, 0, relative};
}
constexpr HIDElementInfo x = axis(0x30, -127, 127), y = axis(0x31, -127, 127), twist = axis(0x35, 0, 255),
                         bar = axis(0x36, 0, 255), wheel = axis(0x37, -127, 127, true),
                         ring = axis(0x38, -7, 7), ballX = axis(0x30, -32767, 32767, true, 16),
                         ballY = axis(0x31, -32767, 32767, true, 16);

/// The keys of newer pads begin in this bit.
constexpr quint32 first = 16;

/// So many keys in lines of that length, with the bits from one to the next along a line, and from line to
/// line.
Keys grid(quint32 count, quint32 lineLength, quint32 alongLine, quint32 toNextLine, quint32 start = first)
{
    Keys keys;
    for (quint32 key = 0; key < count; ++key)
        keys.push_back(start + key % lineLength * alongLine + key / lineLength * toNextLine);
    return keys;
}

Keys inARow(quint32 count, quint32 start = first) { return grid(count, count, 1, 0, start); }

/// A byte for each column of so many keys.
Keys inColumns(quint32 count, quint32 columnLength) { return grid(count, columnLength, 1, 8); }

/// The lowest bits of so many bytes.
Keys inBytes(quint32 firstByte, quint32 bytes, quint32 bits)
{
    return grid(bytes * bits, bits, 1, 8, 8 * firstByte);
}

Keys operator+(Keys keys, const Keys &more)
{
    keys.insert(keys.end(), more.begin(), more.end());
    return keys;
}

/// Where a wheel or a stick takes the room of keys the others keep their numbers. It may set their bits.
Keys without(Keys keys, std::initializer_list<std::pair<quint32, quint32>> runs)
{
    for (const auto &[from, to] : runs)
        std::fill(&keys[from - 1], &keys[to - 1] + 1, noKey);
    return keys;
}

/// The modes of a module have numbers in a row.
PadModel::Products moduleFrom(quint32 id)
{
    return {0, {id, id + 1, id + 2, id + 3, id + 4, id + 5, id + 6}};
}

/// Documents store the numbers of controls, which come from the order here: a row never changes.
std::vector<PadModel> allModels()
{
    const Keys programSwitch{8};
    const Keys of24 = inColumns(24, 6), of80 = grid(80, 10, 8, 1), of128 = grid(128, 16, 8, 1);
    const Keys of14Wires = inARow(6) + inARow(8, first + 8);
    const Keys of12 = without(of24, {{4, 6}, {10, 12}, {16, 18}, {22, 24}});
    const auto stick = [](quint32 count) { return grid(count, 4, 8, 1); };

    // clang-format off
    return {
        {{{32, {1027, 1029, 1235}}, {36, {1180, 1183, 1235}}}, of24 + programSwitch},
        {{{32, {1062, 1064}}}, of12 + programSwitch, {{wheel, 6}, {ring, 7}}},
        {{{32, {1065, 1067}}}, of12 + programSwitch, {{x, 6}, {y, 7}, {twist, 8}}},
        {{{32, {1049, 1051, 1269}}, {36, {1213, 1216, 1269}}}, stick(16) + programSwitch},
        {{{32, {1130, 1132}}}, stick(8) + programSwitch},
        {{{32, {1127, 1129}}}, stick(4) + programSwitch},
        {{{32, {1089, 1091, 1237}}, {36, {1217, 1220, 1237}}}, of80 + programSwitch},
        {{{32, {1121, 1123, 1239}}, {36, {1231, 1234, 1239}}},
         without(of80, {{21, 30}, {33, 33}, {43, 43}, {53, 53}, {63, 63}, {73, 73},
                        {38, 38}, {48, 48}, {58, 58}, {68, 68}, {78, 78}}) + programSwitch},
        {{{32, {1114, 1116}}}, without(of80, {{54, 57}, {64, 67}, {74, 77}}) + programSwitch,
         {{wheel, 16}, {ring, 17}}},
        {{{32, {1117, 1119}}}, without(of80, {{34, 37}, {44, 47}, {54, 57}}) + programSwitch,
         {{x, 14}, {y, 15}, {twist, 16}}},
        {{{36, {1227, 1230, 1290}}}, of128},
        {{{36, {1275, 1278}}}, without(of128, {{78, 78}, {94, 94}, {110, 110}, {126, 126}}), {{bar, 28}}},
        {{{36, {1279, 1282}}}, grid(32, 16, 2, 1)},
        {{{32, {1030, 1032}}}, inARow(128) + programSwitch},
        {{{32, {1068, 1070, 1080, 1082}}}, inARow(3, first + 1) + programSwitch},
        {{{36, {1221, 1224}}}, {first + 1, first, first + 4}}, // the bits between tell that a plug is in
        {{{36, {1192, 1195}}}, inARow(12)},
        {{{36, {1244, 1247}}}, of14Wires},
        {{{36, {1355, 1356, 1357, 1358, 1359, 1360, 1361}}}, inARow(40) + programSwitch},
        {{{36, {1325, 1326, 1327, 1328, 1329, 1330, 1331}}},
         without(of80, {{10, 10}, {20, 20}, {30, 30}, {40, 40}, {51, 54}, {61, 64}, {71, 74}}) + Keys{8 * 12 + 4},
         {{bar, 17}, {wheel, 18}, {ring, 19}}},

        {{{0, {1404}}}, of24 + programSwitch},
        {{{0, {1316, 1317, 1318, 1319, 1320, 1322}}}, inColumns(16, 4) + programSwitch},
        {{moduleFrom(1365)}, of24},
        {{moduleFrom(1378)}, inColumns(18, 6)},
        {{moduleFrom(1388)}, inColumns(12, 3), {{wheel, 12}, {ring, 13}}},
        {{moduleFrom(1396)}, inColumns(18, 6), {{bar, 8}}}, // four of the keys are not there
        {{moduleFrom(1488)}, inColumns(12, 3) + inARow(2, 8 * 5 + 3), {{ballX, 7}, {ballY, 9}}},
        {{moduleFrom(1496)}, inColumns(96, 6)},
        {{moduleFrom(1343)}, inColumns(192, 6)},
        {{{0, {1443}}}, inColumns(217, 7) + programSwitch},
        {{{0, {1225}}}, inARow(8)},
        {{{0, {1363, 1364, 1456}}}, inARow(8) + programSwitch},
        {{{0, {1257, 1260, 1324}}}, inARow(12)},
        {{{0, {1351, 1354}}}, of14Wires},

        {{{32, {677}}}, inBytes(1, 4, 5), {}, true, 2},
        {{{32, {679}}}, inBytes(1, 8, 7) + inBytes(9, 1, 2), {}, true, 2},
        {{{32, {689}}}, inBytes(3, 2, 7) + inBytes(5, 4, 4) + inBytes(9, 2, 7) + inBytes(11, 1, 2),
         {{wheel, 2}, {ring, 1}}, true, 2, 2},
        {{{32, {693}}}, grid(16, 4, 8, 1, 8), {}, true, 2},
        {{{32, {695}}}, {96, 88, 80, 72, 64, 56, 48, 40, 32, 24, 16, 8}, {}, true, 2},
        {{{18, {616}}}, inARow(3, 1), {}, true},
    };
    // clang-format on
}

/// Newer pads can be switched to modes in which they have their lights but tell of no keys.
constexpr quint32 productsWithoutKeys[] = {1028, 1031, 1050, 1063, 1066, 1069, 1081, 1090, 1115,
                                           1118, 1122, 1128, 1131, 1181, 1182, 1193, 1194, 1222,
                                           1223, 1228, 1229, 1245, 1246, 1249, 1250, 1251, 1252,
                                           1253, 1254, 1255, 1256, 1276, 1277, 1280, 1281};

const std::vector<PadModel> &models()
{
    static const auto &all = *new std::vector(allModels()); // devices live until the very end
    return all;
}

const PadModel *modelWith(quint32 productID, const auto &fits)
{
    for (const PadModel &model : models())
        for (const PadModel::Products &products : model.products)
            if (std::ranges::count(products.ids, productID) && fits(model, products.inputLength))
                return &model;
    return nullptr;
}

bool hasOutputs(const HIDDescriptor &descriptor)
{
    return std::ranges::count(descriptor.reports, HIDReportType::Output, &HIDReport::type);
}

bool holdsControlsOf(const PadModel &model, const HIDReport &report)
{
    const auto isInside = [&](quint32 bit) { return bit == noKey || bit < report.bits; };
    return std::ranges::all_of(model.keys, isInside) &&
           std::ranges::all_of(
               model.axes, [&](const auto &axis) { return isInside(8 * axis.byte + axis.kind.size - 1); });
}

bool mayHaveKeys(quint32 vendorID, const HIDDescriptor &descriptor)
{
    const auto &usages = descriptor.topLevelCollections;
    return vendorID == vendorOfPads && !usages.empty() && usages[0].page == 0x0C && usages[0].usage == 0x01;
}

/// Takes the declared descriptor or the true one.
const PadModel *modelOf(quint32 vendorID, quint32 productID, const HIDDescriptor &descriptor)
{
    if (!mayHaveKeys(vendorID, descriptor))
        return nullptr;
    return modelWith(productID, [&](const PadModel &model, quint32 inputLength) {
        const HIDReport *input = descriptor.report(HIDReportType::Input, model.reportID);
        if (!input || inputLength)
            return input && input->size() == inputLength;
        return holdsControlsOf(model, *input) && hasOutputs(descriptor); // media keys have none
    });
}

/// One collection, then the keys by their numbers, then the axes.
HIDDescriptor inputsOf(const PadModel &model, const HIDDescriptor &declared)
{
    HIDDescriptor result{{{1, HIDElementType::Collection, 0x0C, 0x01}},
                         {*declared.report(HIDReportType::Input, model.reportID)},
                         declared.topLevelCollections,
                         model.reportID != 0};
    std::vector<HIDField> &fields = result.reports[0].fields;
    fields.clear();
    const auto add = [&](HIDElementInfo element, quint32 offset) {
        element.cookie = quint32(result.elements.size()) + 1;
        element.reportID = model.reportID;
        result.elements.push_back(element);
        HIDField &field = fields.emplace_back();
        field.offset = offset;
        field.size = element.size;
        field.cookie = element.cookie;
        field.relative = field.isSilentAtRest = element.relative;
        field.countsSteps = element.relative && element.usage == wheel.usage;
        field.hasSign = element.logicalMinimum < 0;
    };
    for (quint32 number = 1; number <= model.keys.size(); ++number)
        if (const quint32 offset = model.keys[number - 1]; offset != noKey)
            add({0, HIDElementType::Button, 0x09, number, 0, 1, 1}, offset);
    for (const auto &[kind, byte] : model.axes)
        add(kind, 8 * byte);
    std::ranges::sort(fields, {}, &HIDField::offset);
    return result;
}

} // namespace

std::vector<quint32> productsOfPads()
{
    std::vector<quint32> all;
    for (const PadModel &model : models())
        for (const PadModel::Products &products : model.products)
            all.insert(all.end(), products.ids.begin(), products.ids.end());
    return all;
}

HIDDescriptor trueDescriptor(quint32 vendorID, quint32 productID, std::span<const quint8> bytes)
{
    HIDDescriptor declared = parseHIDDescriptor(bytes);
    const PadModel *model = modelOf(vendorID, productID, declared);
    if (!model)
        return declared;

    HIDDescriptor result = inputsOf(*model, declared);
    for (HIDReport &report : declared.reports) {
        if (report.type == HIDReportType::Input)
            continue;
        for (HIDField &field : report.fields) {
            HIDElementInfo &element = result.elements.emplace_back(declared.elements[field.cookie - 1]);
            element.cookie = field.cookie = quint32(result.elements.size());
        }
        result.reports.push_back(std::move(report));
    }
    return result;
}

PadInterface padInterfaceOf(quint32 vendorID, quint32 productID, const HIDDescriptor &descriptor)
{
    if (!mayHaveKeys(vendorID, descriptor))
        return PadInterface::None;
    if (modelOf(vendorID, productID, descriptor))
        return PadInterface::Keys;
    const bool isSilent = std::ranges::count(productsWithoutKeys, productID);
    const bool isNewer =
        isSilent || modelWith(productID, [](const PadModel &model, quint32) { return !model.isOlder; });
    if (isNewer && !hasOutputs(descriptor))
        return PadInterface::MediaKeys;
    const bool namesKeys = std::ranges::any_of(descriptor.elements, [](const HIDElementInfo &element) {
        return element.type == HIDElementType::Button && element.size == 1;
    });
    return isSilent || !namesKeys ? PadInterface::SilentKeys : PadInterface::Keys;
}

PadReports::PadReports(quint32 vendorID, quint32 productID, const HIDDescriptor &descriptor)
    : model_(modelOf(vendorID, productID, descriptor))
{
}

std::span<const quint8> PadReports::question() const
{
    static constexpr std::array<quint8, 35> command{0xB1};
    return model_ && !model_->isOlder ? command : std::span<const quint8>();
}

PadReports::Input PadReports::take(std::span<const quint8> report)
{
    if (!model_)
        return {report};
    if (!model_->isOlder) {
        // Higher flags mark the answers to what other programs ask, such as the pad's version.
        if (report.size() <= flagsByte || report[flagsByte] > 3)
            return {};
        return {report, report[flagsByte] & answerFlag && std::exchange(awaitsAnswer_, false)};
    }
    const size_t byte = model_->wheelPositionByte;
    if (!byte || report.size() <= byte || report[0] != model_->reportID)
        return {report};
    changed_.assign(report.begin(), report.end());
    changed_[byte] -= std::exchange(wheelPosition_, report[byte]).value_or(report[byte]);
    afterStep_ = changed_;
    afterStep_[byte] = 0;
    return {changed_, false, afterStep_};
}

} // namespace Platform
