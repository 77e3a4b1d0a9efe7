#pragma once
#include <string>
#include <vector>

#include "base/Bytes.h"
#include "base/Handler.h"

// Writes a list of files without holding up a frame, some of them at a time.
class FilesWriter : public Counted {
 public:
  struct File {
    std::string name;  // as resolved by NRTUtils
    Bytes bytes;
  };
  explicit FilesWriter(std::vector<File> files, int atOnce = 10)
      : files_(std::move(files)), atOnce_(atOnce) {}

  Handler<int, int> progress;  // files finished, files in all
  Handler<> complete;
  Handler<std::string>
      ioError;  // the first file that failed; no more are started, and `complete` never comes

  void start();
  void close() { closed_ = true; }  // what is under way is still finished

 private:
  void writeNext();
  void finished(size_t index, bool good);

  std::vector<File> files_;
  int atOnce_;
  size_t begun_ = 0;
  int running_ = 0;
  bool closed_ = false;
};
