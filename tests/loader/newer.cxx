// A game module that wants a function which no program has yet.
void ofTheNextVersion();
static const int start = (ofTheNextVersion(), 0);
