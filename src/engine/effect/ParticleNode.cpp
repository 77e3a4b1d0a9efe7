#include "engine/effect/ParticleNode.h"

#include "engine/Instance3D.h"
#include "engine/effect/Particle.h"

ParticleNode::ParticleNode(const Ref<Particle>& particle) : startTime(Instance3D::current->time) {
  material = particle;
  drawable = Drawable3D::DEF;
}

Particle& ParticleNode::particle() const { return static_cast<Particle&>(*material); }
