/*
 * Checks that ENUM turns names into numbers and back, including gaps, explicit values and two
 * names for one number.
 */
#include <gtest/gtest.h>

#include "engine/base/Enum.h"

namespace {

// Platinum follows 0x10 and is 17, and Best shares that number.
ENUM(Medal, None = -1, Bronze, Silver, Gold = 0x10, Platinum, Best = Platinum, Last = 2147483647)

TEST(Enum, NamesAndNumbersFollowTheDeclaration) {
    EXPECT_EQ(EnumName(Medal::Silver), "Silver");
    EXPECT_EQ(EnumName(Medal::Best), "Platinum") << "the first name of a number stands in saves";
    // No name has 7, which lies between Silver at 1 and Gold at 16, so the digits stand in.
    EXPECT_EQ(EnumName(static_cast<Medal>(7)), "7");
    EXPECT_EQ(EnumFromName<Medal>("None"), Medal::None);
    EXPECT_EQ(EnumFromName<Medal>("Best"), Medal::Platinum);
    EXPECT_EQ(EnumFromName<Medal>("Last"), Medal::Last);
    EXPECT_EQ(EnumFromName<Medal>("gold"), std::nullopt);
}

}  // namespace
