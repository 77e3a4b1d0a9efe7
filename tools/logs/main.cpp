#include <unistd.h>

#include <cstdio>

#include "base/Loop.h"
#include "net/P2PLogServer.h"

int main() {
  auto group = make<P2PLogServer>(false);
  group->addtxt = on([](const P2PLogServer::User& user, const std::string& text) {
    std::printf("%s: %s\n", user.name.c_str(), text.c_str());
    std::fflush(stdout);
  });
  if (!group->start()) return std::fprintf(stderr, "no network\n"), 1;
  for (;; usleep(10'000)) Loop::step();
}
