/*
 * Measures how fast a configuration table loads and finds rows, and how much memory tables hold,
 * each next to a baseline. The timings share one generated text, which bigTable builds on first
 * use and keeps; the memory figures use that text or the tables of the sample game. Tables that
 * outlive a measurement are cleared at its end, so that their rows do not stay in memory for the
 * next one.
 */
#include <fmt/format.h>
#include <malloc.h>

#include <unordered_map>

#include "benchmark.h"
#include "config/tables.h"
#include "platform/files/cipher.h"
#include "platform/files/storage.h"

// A table with 5,000 rows and 20 columns, four of them lists: about 1 MB.
static const std::string& bigTable() {
    static const std::string text = [] {
        std::string all;
        for (const Column& column : MonsterSkillCfgItem::allColumns())
            all += (all.empty() ? "" : "\t") + std::string(column.name);
        all += "\n-\n-\n";
        // The ids run from 100001 to 105000 without gaps, which both look-up functions rely on.
        // The arguments must match the placeholders in order: for i = 1 the first three cells are
        // 100001, 1 and 1.5.
        for (int i = 1; i <= 5000; ++i)
            all += fmt::format("{}\t{}\t{}.5\t0.25\t0.125\t1.5\t{}\t12.75\t[{},{},{},{}]\t[{},{}]\t{}.25\t[{},20104,20105]\t{}"
                               "\t[{},{},{}]\t20{}\t1.5\t2.25\t0.5\t12.5\t{}\n",
                               100000 + i, i % 53, i % 9, i % 7, 200000 + i, 200001 + i, 200002 + i, 200003 + i, 300000 + i,
                               300001 + i, i % 360, 20000 + i, 400000 + i, 500000 + i, 500001 + i, 500002 + i, i, i % 10);
        return all;
    }();
    return text;
}

static double load() {
    MonsterSkillConfig table;
    // Builds the text before the first stopwatch starts, so that its cost is not part of the
    // loading time.
    bigTable();
    return smallestOf([&] {
        const Stopwatch watch;
        table.load(bigTable());
        // Read before Clear, so that releasing the rows is not counted.
        const double took = watch.seconds();
        table.Clear();
        return took;
    });
}

/// Baseline: decrypts the file and looks at every character, which every parser has to do.
static double decrypt() {
    const std::string key(16, 'k'), start(16, '\0'), file = aesEncrypt(bigTable(), key, start);
    return secondsPerCall([&] {
        const std::string text = aesDecrypt(file, key, start);
        size_t cells = 0;
        for (const char c : text) cells += c == '\t' || c == '\n';
        doNotOptimize(cells);
    });
}

constexpr int RowCount = 5000, Step = 1237;  // no common factor with RowCount, so the loop visits all rows

static double lookUp() {
    auto& table = MonsterSkillConfig::GetInstance();
    table.Clear();
    table.load(bigTable());
    int id = 0;
    const double seconds = secondsPerCall([&] {
        // From 0 the index goes to 1237, 2474, 3711, 4948 and then 6185 % 5000 = 1185. With 100001
        // added it stays within the generated ids, so the row is used without a null check.
        id = (id + Step) % RowCount;
        doNotOptimize(MonsterSkillConfig::GetInstance().GetConfigItem(100001 + id)->type);
    });
    table.Clear();
    return seconds;
}

static double lookUpInMap() {
    MonsterSkillConfig table;
    table.load(bigTable());
    std::unordered_map<int32_t, std::shared_ptr<MonsterSkillCfgItem>> rows;
    for (const auto row : table.rows()) rows[row->id] = row;
    int id = 0;
    return secondsPerCall([&] {
        id = (id + Step) % RowCount;
        doNotOptimize(rows.find(100001 + id)->second->type);
    });
}

using Tables = std::vector<std::pair<ConfigBase*, std::string>>;
static double megabytesHeld(const Tables& tables) {
    // uordblks counts the blocks in use inside the heap, hblkhd those that malloc maps separately,
    // as it does for large ones. The texts already exist at this first reading, so the difference
    // is what load allocates and keeps.
    const size_t before = mallinfo2().uordblks + mallinfo2().hblkhd;
    for (const auto& [table, file] : tables) table->load(file);
    const size_t heldBytes = mallinfo2().uordblks + mallinfo2().hblkhd - before;
    for (const auto& [table, file] : tables) table->Clear();
    return static_cast<double>(heldBytes) / 1e6;
}

static double megabytesOfText(const Tables& tables) {
    size_t bytes = 0;
    for (const auto& [table, file] : tables) bytes += file.size();
    return static_cast<double>(bytes) / 1e6;
}
static Tables large() { return {{&MonsterSkillConfig::GetInstance(), bigTable()}}; }
/// Returns the tables of the sample game. They need more memory for their file size, because most of their cells have one digit.
static Tables sample() {
    // The paths below are relative, so the benchmark has to run in the folder that contains
    // content. A table without a file ends the measurement, because value() throws.
    ConfigRes::CreateConfigRes();
    Tables tables;
    for (const auto& [name, table] : ConfigRes::configRes())
        tables.emplace_back(table, readFile("content/tables/" + name + ".txt").value());
    return tables;
}

static const BenchmarkGroup rows({
    {"table of 5,000 rows, loading", load, "decryption", decrypt},
    {"table of 5,000 rows, looking up a row", lookUp, "std::unordered_map", lookUpInMap},
    {"table of 5,000 rows, memory", [] { return megabytesHeld(large()); },
     "file size", [] { return megabytesOfText(large()); }, {}, "MB"},
    {"tables of the sample game, memory", [] { return megabytesHeld(sample()); },
     "file sizes", [] { return megabytesOfText(sample()); }, {}, "MB"},
});
