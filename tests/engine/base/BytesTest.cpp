/*
 * Pins down the bytes that ByteWriter produces and checks that ByteReader returns the same values.
 * The stream carries no type marks, so reads must follow the order of the writes. Input that ends
 * too early or claims an impossible length throws BytesError.
 */
#include <gtest/gtest.h>

#include <limits>

#include "engine/base/Bytes.h"
#include "engine/base/Codes.h"

namespace {

TEST(Bytes, AreLittleEndianWithGroupedLengths) {
    ByteWriter out;
    out.I32(-2);
    out.U16(0x1234);
    out.Float(1.0f);
    out.Bool(true);
    out.Text(std::string(300, 'x'));
    // -2 gives feffffff and 0x1234 gives 3412. The length 300 takes two bytes of seven bits each,
    // lowest first: 0x2c with the continuation bit is ac, then 300 >> 7 is 02. Numbers, flag and
    // length make 13 bytes, so the fourteenth is the first x.
    EXPECT_EQ(ToHex(out.Bytes().substr(0, 14)), "feffffff34120000803f01ac0278");
    EXPECT_EQ(out.Bytes().size(), 13u + 300);
}

TEST(Bytes, ComeBack) {
    ByteWriter out;
    out.U8(255);
    out.I16(-300);
    out.U32(4'000'000'000);
    out.I64(std::numeric_limits<int64_t>::min());
    out.U64(std::numeric_limits<uint64_t>::max());
    out.Double(-0.1);
    out.Text("Жук");
    out.Text("");
    out.I32(2);
    out.Raw("abcd");
    const std::string bytes = out.Take();
    ByteReader in(bytes);
    EXPECT_EQ(in.U8(), 255);
    EXPECT_EQ(in.I16(), -300);
    EXPECT_EQ(in.U32(), 4'000'000'000);
    EXPECT_EQ(in.I64(), std::numeric_limits<int64_t>::min());
    EXPECT_EQ(in.U64(), std::numeric_limits<uint64_t>::max());
    EXPECT_EQ(in.Double(), -0.1);
    EXPECT_EQ(in.Text(), "Жук");
    EXPECT_EQ(in.Text(), "");
    EXPECT_EQ(in.Count(2), 2u);
    EXPECT_EQ(in.Raw(4), "abcd");
    EXPECT_EQ(in.Left(), 0u);
}

TEST(Bytes, EndWhereTheyEnd) {
    EXPECT_THROW(ByteReader("abc").I32(), BytesError);
    // The length says 5 but three bytes follow. The literal is split because \x would take a, b
    // and c as further hex digits.
    EXPECT_THROW(ByteReader("\x05"
                            "abc")
                     .Text(),
                 BytesError);
    EXPECT_THROW(ByteReader("\xFF\xFF\xFF\xFF\xFF\x7F").Text(), BytesError);
    ByteWriter huge;
    huge.I32(std::numeric_limits<int32_t>::max());
    EXPECT_THROW(ByteReader(huge.Bytes()).Count(1), BytesError);
    ByteWriter negative;
    // The second number leaves four bytes to read, so it is the negative count that is refused and
    // not an empty rest.
    negative.I32(-1);
    negative.I32(0);
    EXPECT_THROW(ByteReader(negative.Bytes()).Count(1), BytesError);
}

}  // namespace
