#include "format/Amf3.h"

#include "format/ReadObj.h"
#include "support/support.h"

TEST(Amf3, writesWhatItReads) {
  Value table = Value::object({
      {"name", "名"},
      {"again", "名"},
      {"small", -(1 << 28)},
      {"large", 1 << 28},
      {"real", 0.5},
      {"yes", true},
      {"bytes", Bytes{1, 2, 3}},
      {"rows", Value::list({1, nullptr, Value::object({{"name", 127}, {"again", 128}}), 16384, 2097152})},
  });
  auto read = readAmf3(writeAmf3(table));
  ASSERT_TRUE(read) << read.error();
  EXPECT_EQ((*read)["again"].text(), "名");
  EXPECT_EQ((*read)["small"].i(), -(1 << 28));
  EXPECT_EQ((*read)["large"].i(), 1 << 28);
  EXPECT_EQ((*read)["real"].d(), 0.5);
  EXPECT_EQ((*read)["yes"], Value(true));
  EXPECT_EQ((*read)["bytes"], table["bytes"]);
  const Value& rows = (*read)["rows"];
  ASSERT_EQ(rows.size(), 5u);
  EXPECT_TRUE(rows[1].none());
  EXPECT_EQ(rows[2]["name"].i(), 127);
  EXPECT_EQ(rows[2]["again"].i(), 128);
  EXPECT_EQ(rows[3].i(), 16384);
  EXPECT_EQ(rows[4].i(), 2097152);
}

TEST(Amf3, refusesHostileBytes) {
  Bytes nested;
  for (int i = 0; i < 100000; ++i) nested.insert(nested.end(), {0x09, 0x03, 0x01});
  struct Case {
    const char* what;
    Bytes bytes;
  } cases[] = {
      {"nothing", {}},
      {"cut off", {0x06, 0x0B, 'a'}},
      {"unknown marker", {0x12, 0x01}},
      {"unknown text", {0x06, 0x04}},
      {"unknown object", {0x0A, 0x02}},
      {"unknown class", {0x0A, 0x05}},
      {"holds itself", {0x09, 0x03, 0x01, 0x09, 0x00}},
      {"a billion items", {0x09, 0xFF, 0xFF, 0xFF, 0xFF, 0x01}},
      {"a billion members", {0x0A, 0xFF, 0xFF, 0xFF, 0xF3, 0x01}},
      {"nested", nested},
  };
  for (const Case& c : cases) EXPECT_FALSE(readAmf3(c.bytes)) << c.what;
}

TEST(ReadObj, readsThreeForms) {
  Value value = Value::object({{"magic", "m3"}});
  Bytes bare = writeAmf3(value), prefixed = {'a', '2', 'd', '3'};
  prefixed.insert(prefixed.end(), bare.begin(), bare.end());
  EXPECT_EQ(ReadObj::readOBJ(bare)["magic"].text(), "m3");
  EXPECT_EQ(ReadObj::readOBJ(prefixed)["magic"].text(), "m3");
  EXPECT_EQ(ReadObj::readOBJ(ReadObj::writeOBJ(value))["magic"].text(), "m3");
  EXPECT_TRUE(ReadObj::readOBJ(Bytes{0x0A, 0x0B, 0x01}).none());
  EXPECT_TRUE(ReadObj::readOBJ(bytesOf("not an object file")).none());
}
