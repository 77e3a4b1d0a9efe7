#pragma once

class Counted;
class EventBus;
class Type;

// Lets scripts hear and tell what travels on the bus of such an object: input.addEventListener("change",
// typed).
Type& openBus(Type& type, EventBus& (*of)(Counted*));
