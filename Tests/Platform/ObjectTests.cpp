#include "Platform/Object.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <cstring>

using namespace Platform;

namespace
{

struct Shape : Object {
    static const Class classObject;
    const Class &classOf() const override { return classObject; }
};
struct Circle : Shape {
    static const Class classObject;
    const Class &classOf() const override { return classObject; }
};

const Class Shape::classObject{"Shape", &Object::classObject};
const Class Circle::classObject{"Circle", &Shape::classObject, make<Circle>};
const Registration shape(Shape::classObject);
const Registration circle(Circle::classObject);

TEST(ObjectTest, ClassesAreFoundByNameAndMakeTheirObjects)
{
    const auto classes = allClasses();
    EXPECT_THAT(classes, testing::IsSupersetOf({&Shape::classObject, &Circle::classObject}));
    EXPECT_TRUE(std::is_sorted(classes.begin(), classes.end(), [](const Class *one, const Class *other) {
        return strcmp(one->name, other->name) < 0;
    }));
    EXPECT_EQ(classNamed("circle"), nullptr);
    ASSERT_EQ(classNamed("Circle"), &Circle::classObject);

    const std::shared_ptr<Object> made = classNamed("Circle")->make();
    EXPECT_TRUE(made->description().startsWith("<Circle: 0x"));
    EXPECT_EQ(as<Shape>(made), made);
    EXPECT_EQ(as<Circle>(std::make_shared<Shape>()), nullptr);
    EXPECT_EQ(as<Shape>(static_cast<Object *>(nullptr)), nullptr);
}

} // namespace
