#include "ui/View.h"

#include "base/Log.h"
#include "base/Type.h"
#include "format/Amf3.h"
#include "format/Packing.h"
#include "format/XmlNode.h"
#include "ui/Layout.h"

namespace {
const Type& type = Type::add<View, Box>("View");

struct Document {
  Value text;
  Ref<Layout> layout;  // null until it is first built
};
std::map<std::string, Document, std::less<>> documents;
}  // namespace

View::View(std::string_view path, Nested nested) : path_(path) {
  const Layout* layout = getUIXML(path);
  hasLayout_ = layout;
  if (layout)
    layout->createView(*this, this, nested);
  else
    Log::warn("no such layout", path);
}

UIBase3D* View::getComp(std::string_view name) const {
  auto found = vars_.find(name);
  return found == vars_.end() ? nullptr : found->second.get();
}

void View::missing(std::string_view name) const {
  if (hasLayout_) Log::warn("the layout lacks a control", path_, name);
}

void View::addPack(ByteView file) {
  Result<Bytes> plain = unpack(file, Packing::zlib);
  Result<Value> pack = readAmf3(plain ? *plain : file);  // it may be written without compression
  if (pack)
    addLayouts(*pack);
  else
    Log::error("layout pack refused", pack.error());
}

void View::addLayouts(const Value& pack) {
  for (auto [path, text] : pack.items())
    documents.insert_or_assign(std::string(path), Document{text, nullptr});
}

const Layout* View::getUIXML(std::string_view path) {
  auto found = documents.find(path);
  if (found == documents.end()) return nullptr;
  Document& document = found->second;
  if (!document.layout) {
    Result<XmlNode> root = readXml(document.text.text());
    if (!root) {
      Log::error("layout refused", path, root.error());
      return nullptr;
    }
    document.layout = make<Layout>(*root);
  }
  return document.layout;
}
