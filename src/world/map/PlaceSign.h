#pragma once
#include "data/table/AnCategory.h"
#include "world/actor/Thing.h"

// A gate that bears the name of its place. The table `scene_sign` says where such gates stand, by scene:
//
//   "13700": [{"cid": "sign-bowl", "posX": 36, "posY": 31}]
class PlaceSign : public Thing {
 public:
  explicit PlaceSign(Ref<ThingData> given) : Thing(std::move(given)) {}
  double headHeight() const override { return 79; }  // where its board ends

 private:
  void onEnterView() override { body->part(MulitBody::BODY).setSourcedata(AnCategory::NPC, data->cid); }
};
