#include "base/Bytes.h"
#include "format/XMLParser.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  std::string_view text = textOf({data, size});
  writeXml(XMLParser(text).rootNode);
  if (auto root = readXml(text)) writeXml(*root);
  return 0;
}
