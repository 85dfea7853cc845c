// A fresh installation that has 500 files to fetch from a server on this machine, beside the curl program fetching the same
// files with as many at once and md5sum reading them.
#include <benchmark/benchmark.h>

#include <cstdlib>
#include <fstream>

#include "../tests/app/boot/published_game.h"

namespace {

struct Release : PublishedGame {
  Release() {
    for (int i = 0; i < 500; ++i) Write("assets/data/" + std::to_string(i), std::string(20'000, char('a' + i % 26)) + std::to_string(i));
    Publish();
    Install();
    std::ofstream list(folder.path / "list");
    for (const auto& file : std::filesystem::recursive_directory_iterator(site / "public/res/data"))
      list << "url = \"" << options.baseUrl << "/public/res/data/" << file.path().filename().string() << "\"\noutput = \""
           << (folder.path / "curl" / file.path().filename()).string() << "\"\n";
  }
};

void InstallAndStart(benchmark::State& state) {
  Release game;
  for (auto _ : state) {
    PublishedGame::Start run(game);
    if (!run.Says("hello")) state.SkipWithError("the game doesn't start");
    state.PauseTiming();
    std::filesystem::remove_all(game.store);
    state.ResumeTiming();
  }
}
BENCHMARK(InstallAndStart)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(5);

void StartUpToDate(benchmark::State& state) {
  Release game;
  { PublishedGame::Start first(game); first.Says("hello"); }
  for (auto _ : state) {
    PublishedGame::Start run(game);
    if (!run.Says("hello")) state.SkipWithError("the game doesn't start");
  }
}
BENCHMARK(StartUpToDate)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(5);

void Curl(benchmark::State& state) {
  Release game;
  const std::string files = (game.folder.path / "curl").string();
  const std::string command = "curl -s --create-dirs --parallel --parallel-max 3 -K " + (game.folder.path / "list").string() +
                              " && md5sum " + files + "/* >/dev/null";
  for (auto _ : state) {
    if (std::system(command.c_str()) != 0) state.SkipWithError("curl fails");
    state.PauseTiming();
    std::filesystem::remove_all(files);
    state.ResumeTiming();
  }
}
BENCHMARK(Curl)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(5);

}  // namespace
