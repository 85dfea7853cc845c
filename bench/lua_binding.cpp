// What a call from a script into native code costs, beside a Lua C function written by hand for the same work.
#include <benchmark/benchmark.h>

#include "engine/player.h"
#include "lua/state.h"

namespace {

struct Counter {
  double total = 0;
  double Add(double amount) { return total += amount; }
};

int AddByHand(lua_State* L) {
  auto* counter = static_cast<Counter*>(luaL_checkudata(L, 1, "Counter"));
  lua_pushnumber(L, counter->Add(luaL_checknumber(L, 2)));
  return 1;
}

struct Bench {
  engine::Player player{{"/tmp/bench_lua"}};
  lua::State state{[](const std::string&) { return std::nullopt; }};
  Bench() {
    auto registry = std::make_shared<lua::Registry>();
    registry->cls<Counter>("Counter").ctor<>().fn<&Counter::Add>("Add");
    state.Use(registry);
    state.Show(0, 100);
    lua_State* L = state.L();
    new (lua_newuserdata(L, sizeof(Counter))) Counter;
    luaL_newmetatable(L, "Counter");
    lua_newtable(L);
    lua_pushcfunction(L, AddByHand);
    lua_setfield(L, -2, "Add");
    lua_setfield(L, -2, "__index");
    lua_setmetatable(L, -2);
    lua_setglobal(L, "byHand");
    state.Run("bound = Counter.New()");
  }
};

void Calls(benchmark::State& run, const char* object) {
  Bench bench;
  const auto loop = bench.state.Run<lua::Function>(
      std::string("local c = ") + object + " return function() for i = 1, 1000 do c:Add(i) end end");
  for (auto _ : run) loop.Call();
  run.SetItemsProcessed(run.iterations() * 1000);
}
BENCHMARK_CAPTURE(Calls, ByHand, "byHand");
BENCHMARK_CAPTURE(Calls, Bound, "bound");

void CallIntoScript(benchmark::State& run) {
  Bench bench;
  const auto function = bench.state.Run<lua::Function>("return function(a, b) return a end");
  for (auto _ : run) benchmark::DoNotOptimize(function.Call<double>(1.0, 2.0));
}
BENCHMARK(CallIntoScript);

}  // namespace
