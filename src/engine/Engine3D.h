#pragma once
#include "engine/IO.h"
#include "engine/Instance3D.h"
#include "engine/Layer.h"

// The root of the engine: the device, the layers, the frame. BasicEngine3D is the one that the game makes.
class Engine3D : public Counted {
 public:
  explicit Engine3D(Ref<Gpu> gpu);

  // Sent once, when the engine can draw.
  static constexpr Event<> context3DCreate{"context3DCreate"};
  EventBus events;
  inline static bool ready3d = false;  // that has happened

  inline static IO io;  // everything that is loaded comes through it

  // Draws the world gray, and the interface in other colours.
  inline static bool GRAY = false;
  inline static ColorMatrix GRAY_MATRIX = Quat::getColorMatrixFilter(0, 127, 0, 0);
  inline static bool COLOR_UI = false;
  inline static ColorMatrix COLOR_UI_MATRIX = Quat::getColorMatrixFilter(0, 127, 100, 1);

  inline static bool isSoftware = false;  // the processor draws, and is spared what it can do without
  static bool SHADOWABLE();               // few enough things are drawn for shadows

  const Ref<Instance3D> instance;
  const std::vector<Ref<Layer>>& layers() const { return layers_; }
  void addLayer(const Ref<Layer>& layer);
  Camera3D& camera() const { return *instance->camera; }

  void resize(int width, int height) { instance->resize(width, height); }
  // One frame: what lives in the layers, then the picture.
  void update();

 private:
  std::vector<Ref<Layer>> layers_;
};
