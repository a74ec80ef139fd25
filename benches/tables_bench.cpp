#include <benchmark/benchmark.h>
#include <fmt/format.h>
#include <malloc.h>

#include <unordered_map>

#include "config/tables.h"
#include "platform/files/cipher.h"
#include "platform/files/storage.h"

// A table of 5,000 rows and 20 columns, four of them lists: about 1 MB.
static const std::string& bigTable() {
    static const std::string text = [] {
        std::string all;
        for (const Column& column : MonsterSkillCfgItem::allColumns()) all += (all.empty() ? "" : "\t") + std::string(column.name);
        all += "\n-\n-\n";
        for (int i = 1; i <= 5000; ++i)
            all += fmt::format("{}\t{}\t{}.5\t0.25\t0.125\t1.5\t{}\t12.75\t[{},{},{},{}]\t[{},{}]\t{}.25\t[{},20104,20105]\t{}\t[{},{},{}]\t20{}"
                               "\t1.5\t2.25\t0.5\t12.5\t{}\n",
                               100000 + i, i % 53, i % 9, i % 7, 200000 + i, 200001 + i, 200002 + i, 200003 + i, 300000 + i, 300001 + i, i % 360,
                               20000 + i, 400000 + i, 500000 + i, 500001 + i, 500002 + i, i, i % 10);
        return all;
    }();
    return text;
}

static void TablesLoad(benchmark::State& state) {
    MonsterSkillConfig table;
    for (auto _ : state) {
        table.load(bigTable());
        state.PauseTiming();
        table.Clear();
        state.ResumeTiming();
    }
    state.counters["MB"] = static_cast<double>(bigTable().size()) / 1e6;
}
BENCHMARK(TablesLoad)->Unit(benchmark::kMillisecond);

/// What any way to read the file has to do: decrypt it and look at every character.
static void TablesLoadBaseline(benchmark::State& state) {
    const std::string key(16, 'k'), start(16, '\0'), file = aesEncrypt(bigTable(), key, start);
    for (auto _ : state) {
        const std::string text = aesDecrypt(file, key, start);
        size_t cells = 0;
        for (const char c : text) cells += c == '\t' || c == '\n';
        benchmark::DoNotOptimize(cells);
    }
}
BENCHMARK(TablesLoadBaseline)->Unit(benchmark::kMillisecond);

constexpr int RowCount = 5000, Step = 1237;  // a step without a common factor visits all rows

static void TablesLookUp(benchmark::State& state) {
    auto& table = MonsterSkillConfig::GetInstance();
    table.Clear();
    table.load(bigTable());
    int id = 0;
    for (auto _ : state) {
        id = (id + Step) % RowCount;
        benchmark::DoNotOptimize(MonsterSkillConfig::GetInstance().GetConfigItem(100001 + id)->type);
    }
    table.Clear();
}
BENCHMARK(TablesLookUp);

static void TablesLookUpBaseline(benchmark::State& state) {
    MonsterSkillConfig table;
    table.load(bigTable());
    std::unordered_map<int32_t, std::shared_ptr<MonsterSkillCfgItem>> rows;
    for (const auto row : table.rows()) rows[row->id] = row;
    int id = 0;
    for (auto _ : state) {
        id = (id + Step) % RowCount;
        benchmark::DoNotOptimize(rows.find(100001 + id)->second->type);
    }
}
BENCHMARK(TablesLookUpBaseline);

/// Bytes that tables hold for each byte of their text.
static double heldFor(const std::vector<std::pair<ConfigBase*, std::string>>& tables) {
    size_t text = 0;
    const size_t before = mallinfo2().uordblks + mallinfo2().hblkhd;
    for (const auto& [table, file] : tables) {
        table->load(file);
        text += file.size();
    }
    const size_t held = mallinfo2().uordblks + mallinfo2().hblkhd - before;
    for (const auto& [table, file] : tables) table->Clear();
    return static_cast<double>(held) / static_cast<double>(text);
}

/// Of the large table, and of the sample game's 68 small ones, whose cells are mostly one digit long.
static void TablesMemory(benchmark::State& state) {
    ConfigRes::CreateConfigRes();
    std::vector<std::pair<ConfigBase*, std::string>> sample;
    for (const auto& [name, table] : ConfigRes::configRes())
        sample.emplace_back(table, readFile("content/tables/" + name + ".txt").value());
    for (auto _ : state) {
        state.counters["large"] = heldFor({{&MonsterSkillConfig::GetInstance(), bigTable()}});
        state.counters["sample"] = heldFor(sample);
    }
}
BENCHMARK(TablesMemory)->Iterations(1);
