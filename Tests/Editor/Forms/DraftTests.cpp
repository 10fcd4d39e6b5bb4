#include "Editor/Forms/FormSubject.h"

TEST(Draft, AWaitingEditGivesWayOnlyToALaterOneOfTheSameProperty)
{
    Draft draft({{"Name", "old"}, {"Buttons", 4}});
    draft.write({{{"Name", "waiting"}, {"Buttons", 12}}});
    draft.setOriginal({{"Name", "later"}, {"Buttons", 4}});
    EXPECT_EQ(draft.values(), (QVariantMap{{"Name", "later"}, {"Buttons", 12}}));
}
