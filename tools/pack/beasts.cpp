#include <fmt/format.h>

#include <atomic>
#include <cmath>
#include <future>
#include <thread>

#include "Art.h"
#include "Command.h"
#include "Frames.h"
#include "platform/Picture.h"

namespace {

constexpr int directions = 5;  // a beast shows its side to all of them; the others are mirrored

// Numbers of a movement: one for each frame, or the same for all.
class Pose {
 public:
  Pose(const Value& movement, int frame) : movement_(movement), frame_(frame) {}

  double operator[](std::string_view what) const {
    const Value& value = movement_[what];
    return value.isList() ? value[size_t(frame_)].d() : value.d();
  }

  // Legs go against each other, and spread when it leaps.
  double turn(std::string_view joint) const {
    bool isFar = joint.starts_with("far-"), isBack = joint.ends_with("-back");
    if (!isFar && !joint.starts_with("near-")) return (*this)[joint];
    return (isFar != isBack ? 1 : -1) * (*this)["leg"] + (isBack ? -1 : 1) * (*this)["spread"];
  }

 private:
  const Value& movement_;
  int frame_;
};

std::string draw(const Value& beast, const Pose& pose) {
  std::string all;
  for (const Value& part : beast["parts"])
    all += fmt::format("<use href=\"#{}\" transform=\"translate({} {}) rotate({:.2f})\"/>", part[0].s(),
                       part[1].d(), part[2].d(), pose.turn(part[3].s()) + part[4].d());
  double flat = pose["flat"];
  return fmt::format(
      "<g color=\"{}\" fill=\"{}\" transform=\"scale({:.3f} {:.3f}) translate({:.2f} {:.2f}) rotate({:.2f} 0 "
      "-20)\">"
      "{}</g>",
      beast["color"].s(), beast["fill"].s(), -1 - flat * .4, 1 - flat, -pose["leap"], -pose["rise"],
      pose["lean"], all);
}

// Where they are seen.
struct View {
  double scale;    // pixels in a unit of the drawings
  double density;  // pixels in a unit of the game
};
constexpr View world{.7, 1}, window{2.2, 4 / 3.};
constexpr double lineWidth = 2.6;
constexpr double reach = 180;  // units from its feet to the edge of a frame

struct Job {
  std::string file, shapes;  // of all frames
  int count, side;
  double density;
};

Job plan(const std::string& file, const Value& beast, const Value& movement, const View& view, double size) {
  double scale = view.scale * size;
  Job job{file, {}, movement["frames"].i(), 2 * int(std::ceil(reach * scale)), view.density};
  if (job.count < 1) throw Failure{"beasts.json: a movement has no frames"};
  for (int frame = 0; frame < job.count; ++frame) {
    std::string one = draw(beast, Pose(movement, frame));
    job.shapes += fmt::format("<g transform=\"translate({} {}) scale({:.3f})\" stroke-linejoin=\"round\">",
                              (frame + .5) * job.side, job.side / 2, scale);
    if (!beast["light"].b()) job.shapes += "<use href=\"#beast-shadow\"/>";
    // The line of a great one is not much thicker.
    job.shapes += fmt::format("<g class=\"ink\" style=\"stroke-width:{:.2f}\">{}</g>{}</g>",
                              lineWidth / std::sqrt(std::max(size, 1.)), one, one);
  }
  return job;
}

void run(const Job& job, const std::string& defined, bool forPeople) {
  std::string source = fmt::format(
      "<svg xmlns=\"http://www.w3.org/2000/svg\" width=\"{0}\" height=\"{1}\" "
      "viewBox=\"0 0 {0} {1}\">{2}{3}</svg>",
      job.count * job.side, job.side, defined, job.shapes);
  Bitmap sheet = drawSvg("beast.svg", source, job.count * job.side, job.side);
  std::vector<Frame> frames;
  for (int frame = 0; frame < job.count; ++frame)
    frames.push_back({std::to_string(frame), cut(sheet, frame * job.side, 0, job.side, job.side)});
  writeFile(job.file + ".dat", packFrames(job.file, frames, job.density, ATFDecoder::Kind::dxt5, directions));
  if (forPeople) writeFile(job.file + ".png", encodePng(sheet));
}

const Command beasts(
    "beasts", "CONTENT TARGET [png]",
    "draws the beasts of the world and writes their movements; png: beside each a picture for you to look at",
    [](const Arguments& a) {
      Value all = readSource(a[0] + "/art/beasts.json");
      std::vector<Job> jobs;
      for (auto [id, beast] : all["beasts"].items()) {
        const Value& manner = all["manners"][beast["manner"].s()];
        if (manner.none()) throw Failure{"beasts.json: " + std::string(id) + " has no manner"};
        std::string folder = fmt::format("/android/{}/", id);
        for (auto [name, movement] : manner.items())
          jobs.push_back(plan(a[1] + "/assets/icon/npc" + folder + std::string(name), beast, movement, world,
                              beast["size"].d()));
        // In a window all are equally large.
        jobs.push_back(
            plan(a[1] + "/assets/icon/neiguan" + folder + "idle", beast, manner["idle"], window, 1));
      }
      std::string defined = drawnShapes(a[0] + "/art", {"beast"});
      std::atomic<size_t> next = 0;
      std::vector<std::future<void>> workers;
      for (unsigned i = 0; i < std::thread::hardware_concurrency(); ++i)
        workers.push_back(std::async(std::launch::async, [&] {
          for (size_t index; (index = next++) < jobs.size();) run(jobs[index], defined, a.size() > 2);
        }));
      for (auto& worker : workers) worker.get();
    });

}  // namespace
