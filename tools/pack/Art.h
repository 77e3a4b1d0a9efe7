#pragma once
#include <map>
#include <string>
#include <vector>

#include "base/Bitmap.h"

// The drawings of content/art; its README.md says how they are made. Each file
// is drawn once, whole, and its pictures are cut out.
struct Drawing {
  std::string family;  // the file's name
  Bitmap picture;
  double width = 0, height = 0;                     // in the drawing's units
  double left = 0, top = 0, right = 0, bottom = 0;  // the slice
};

using Art = std::map<std::string, Drawing>;  // by id

// A file of drawings as one document: with what features add to it, and what the
// files of the folder named in its `data-parts` define. What moves is shown at a
// moment between 0 and 1.
std::string drawingSource(const std::string& file, const std::string& folder, double moment = 0);
// What is in such a document, with so many pixels to a unit.
Art drawFamily(const std::string& name, const std::string& source, double scale);

// All drawings by id, or those of one file, with so many pixels to a unit. Two
// of one name are an error. What moves is shown at a moment between 0 and 1.
Art drawArt(const std::string& folder, double scale, const std::string& family = {}, double moment = 0);

// An SVG document as a picture; `name` is for messages.
Bitmap drawSvg(const std::string& name, const std::string& source, int width, int height);

// A family in which each kind of thing, "sword-*", is drawn in all its makes, and "round-*" with each glyph.
std::string inEachMake(const std::string& drawing);
// One whose drawings all have their place.
std::string laidOut(std::string drawing);

// What files of drawings hold, to be referred to by id in a document of one's own.
std::string drawnShapes(const std::string& folder, std::initializer_list<const char*> families);

// The same, for many small documents: each gets only what it refers to, since reading all takes longer than
// drawing some.
class Shapes {
 public:
  Shapes(const std::string& folder, std::initializer_list<const char*> families);
  std::string with(const std::string& drawing) const;  // the drawing, and before it what it needs

 private:
  std::map<std::string, std::string, std::less<>> parts_;  // by id
  std::string styles_;
};

// A part of a picture; empty where it reaches over the edge.
Bitmap cut(const Bitmap& sheet, int left, int top, int width, int height);

// The sides of a texture are powers of two; of any other picture this complains by its name.
void checkSides(const std::string& name, const Bitmap& texture);

// Pictures side by side on pages whose sides are powers of two.
struct Sheet {
  struct Place {
    int page, x, y;
  };
  std::vector<Bitmap> pages;
  std::vector<Place> places;  // of each picture, in their order
};
Sheet arrange(const std::vector<const Bitmap*>& pictures, int side = 2048);
// Only where they would lie: the pages have sizes and no pixels.
Sheet layOut(const std::vector<const Bitmap*>& pictures, int side);
