#include "format/Json.h"
#include "support/support.h"

TEST(Json, readsAndWrites) {
  const char* text = R"({"b":[1,-2.5,4294967296,true,null,"a\"\\\n\u0001名"],"a":{}})";
  auto value = readJson(text);
  ASSERT_TRUE(value) << value.error();
  EXPECT_EQ((*value)["b"][5].text(), "a\"\\\n\x01名");
  EXPECT_EQ(writeJson(*value), text);
  EXPECT_EQ(writeJson(*readJson(R"({"a":[1,{}],"b":[]})"), 2),
            "{\n  \"a\": [\n    1,\n    {}\n  ],\n  \"b\": []\n}");
  EXPECT_FALSE(readJson("{\"a\":1"));
  EXPECT_FALSE(readJson(""));
  EXPECT_FALSE(readJson(std::string(100000, '[')));
}
