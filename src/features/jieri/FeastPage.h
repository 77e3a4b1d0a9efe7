#pragma once

// What a feast has, by the numbers of its settings.
enum FeastPage {
  blessings = 10000,  // points of the treasure draw for things
  overlord,           // for whoever is ahead of all
  tokens = 10004,     // what beasts drop for things
  boxes,
  shop,
  recharge,
  hunted,
  gathered,
  hunters,  // who has done most of it
  gatherers,
  signIn = 10013
};
