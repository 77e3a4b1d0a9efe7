#pragma once
#include <fcntl.h>
#include <signal.h>
#include <sys/wait.h>

#include "Person.h"
#include "world/map/SceneState.h"

// Somebody who plays together with others.
struct Company : Person {
  using Person::Person;
  void enter(const std::string& account) {
    type("zhanghao", account);
    type("mima", "a secret");
    tap("btn_denglu");
    tap("close");
    tap("clip_game");
    tap("clip_game");
    EXPECT_TRUE(until([] { return sceneReady() && !Mloading::showing; })) << texts();
  }
  // The other one needs his time.
  bool patiently(const std::function<bool()>& so) {
    for (int i = 0; i < 50 && !so(); ++i) until(so);
    return so();
  }
};

// The second player, with a whole client in a process of its own: the disabled test of that name. He ends
// with the first.
struct Visitor {
  Visitor(const std::string& address, const char* test) : pid(fork()) {
    if (pid) return;
    setenv(variable, address.c_str(), 1);
    for (int file : {1, 2}) dup2(open("/dev/null", O_WRONLY), file);
    for (int file = 3; file < 1000; ++file) close(file);
    for (const char* part : {"GTEST_TOTAL_SHARDS", "GTEST_SHARD_INDEX"})
      unsetenv(part);  // this run has one test
    std::string filter = std::string("--gtest_filter=") + test;
    execl("/proc/self/exe", "guest", "--gtest_also_run_disabled_tests", filter.c_str(), nullptr);
    _exit(1);
  }
  ~Visitor() {
    kill(pid, SIGKILL);
    waitpid(pid, nullptr, 0);
  }
  const pid_t pid;

  static std::string server() { return getenv(variable); }  // in that test

 private:
  static constexpr const char* variable = "VISITED";
};
