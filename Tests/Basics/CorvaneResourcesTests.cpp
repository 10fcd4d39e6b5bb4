#include "Basics/CorvaneResources.h"

#include "Platform/Bundle.h"
#include "Platform/Log.h"

#include <gmock/gmock.h>

using Platform::Class;
using Platform::Object;
using Platform::Registration;

namespace
{

const Class family{"TestFamily", &Object::classObject};
const Class member{"TestMember", &family};
const Class grandchild{"TestGrandchild", &member};
const Class stranger{"TestStranger", &Object::classObject};
const Registration registrations[] = {Registration(family), Registration(member), Registration(grandchild),
                                      Registration(stranger)};

} // namespace

TEST(CorvaneResources, findsOnlyClassesOfTheFamily)
{
    EXPECT_EQ(CorvaneResources::classObjectWithName("TestFamily", &family), &family);
    EXPECT_EQ(CorvaneResources::classObjectWithName("TestGrandchild", &family), &grandchild);
    EXPECT_EQ(CorvaneResources::classObjectWithName("TestStranger", &family), nullptr);
    EXPECT_EQ(CorvaneResources::classObjectWithName("testfamily", &family), nullptr);
    EXPECT_THAT(CorvaneResources::subclassesOfClass(&family),
                testing::UnorderedElementsAre(&member, &grandchild));
    EXPECT_THAT(CorvaneResources::subclassesOfClass(nullptr), testing::IsEmpty());

    Platform::LogCapture log;
    EXPECT_EQ(CorvaneResources::classObjectWithName("", &family), nullptr);
    EXPECT_EQ(CorvaneResources::classObjectWithName("TestFamily", nullptr), nullptr);
    EXPECT_EQ(log.messages().size(), 2);
}

TEST(CorvaneResources, writesTheVersion)
{
    const struct {
        const char *version, *full, *truncated;
    } cases[] = {
        {"4.0.0", "4.0.0", "4"}, {"4.10", "4.10.0", "4.10"}, {"4.0.3", "4.0.3", "4.0.3"}, {"", "0.0.0", "0"}};
    for (const auto &[version, full, truncated] : cases) {
        Platform::Bundle::setVersion(version);
        EXPECT_EQ(CorvaneResources::gxVersionNumberAsStringTruncatingZeros(false), full);
        EXPECT_EQ(CorvaneResources::gxVersionNumberAsStringTruncatingZeros(true), truncated);
    }
}

TEST(CorvaneResources, picksDictionariesByAText)
{
    const QVariantMap text{{"Name", "7"}}, number{{"Name", 7}}, other{{"Other", "7"}};
    EXPECT_EQ(CorvaneResources::dictionariesInArray({number, text, other, "7"}, "7", "Name"),
              QVariantList{text});
}
