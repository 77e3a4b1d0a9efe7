#pragma once
#include "ui/UIImage.h"

// The small picture of a scene, or a part of it, as on paper in mist. Places are the map's, in its pixels.
class MapPicture : public UIBase3D {
 public:
  // `ink` is how much of it shows through the mist.
  MapPicture(double width, double height, double ink = 0.7);

  void setScene(int scene);
  void setCard(int scene);                 // all of it, in a place as small as a card
  void show(const Rect& part, Point map);  // of a map of that size
  Point at(Point place) const;             // where it is in the picture
  Point placeAt(Point point) const;        // and the other way round

 private:
  void load(int scene, const std::string& file);

  const Point size_;
  const Ref<UIImage> picture_ = make<UIImage>();
  Rect part_;
};
