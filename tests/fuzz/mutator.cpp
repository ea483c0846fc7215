// Runs a fuzz target where the compiler brings no fuzzer of its own: it changes the corpus at random, the
// same way each time, for a number of seconds.
//
//   fuzz_sacn CORPUS SECONDS     changed inputs
//   fuzz_sacn FILE               one input, as a failed run leaves it behind

#include <algorithm>
#include <cctype>
#include <chrono>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <memory>
#include <random>
#include <string>
#include <vector>

extern "C" int LLVMFuzzerTestOneInput(const uint8_t *data, size_t size);
extern "C" void __sanitizer_set_death_callback(void (*callback)());

namespace
{
using Bytes = std::vector<uint8_t>;

std::mt19937 generator(20);
Bytes current;

size_t below(size_t limit)
{
    return limit ? generator() % limit : 0;
}

Bytes read_file(const std::filesystem::path &path)
{
    std::ifstream file(path, std::ios::binary);
    return Bytes(std::istreambuf_iterator<char>(file), {});
}

std::vector<Bytes> read_corpus(const char *folder)
{
    std::vector<std::filesystem::path> paths;
    for (const auto &entry : std::filesystem::directory_iterator(folder))
        paths.push_back(entry.path());
    std::sort(paths.begin(), paths.end()); // so that every run goes the same way
    std::vector<Bytes> corpus;
    for (const auto &path : paths)
        corpus.push_back(read_file(path));
    return corpus;
}

// Counts and lengths fail at their edges, so these values come more often than chance would have them.
void put_edge_value(Bytes *bytes)
{
    constexpr uint8_t edges[] = {0, 1, 2, 0x7F, 0x80, 0xFE, 0xFF};
    const size_t at = below(bytes->size());
    for (size_t i = at; i < std::min(at + 1 + below(4), bytes->size()); ++i)
        (*bytes)[i] = edges[below(std::size(edges))];
}

// The same for files of text: the digits of one number are all replaced.
void put_edge_digits(Bytes *bytes)
{
    const uint8_t digit = "019f"[below(4)];
    for (size_t i = below(bytes->size()); i < bytes->size() && isxdigit((*bytes)[i]); ++i)
        (*bytes)[i] = digit;
}

void mutate(Bytes *bytes, const std::vector<Bytes> &corpus)
{
    constexpr size_t LONGEST = 1600;
    switch (below(8)) {
    case 0:
        bytes->resize(below(bytes->size() + 1));
        break;
    case 1:
        if (bytes->size() < LONGEST)
            bytes->resize(std::min(bytes->size() + below(600), LONGEST), uint8_t(generator()));
        break;
    case 2: {
        const Bytes &other = corpus[below(corpus.size())];
        const size_t from = below(other.size());
        for (size_t i = from; i < other.size() && i < bytes->size(); ++i)
            (*bytes)[i] = other[i];
        break;
    }
    case 3:
        if (!bytes->empty())
            (*bytes)[below(bytes->size())] = uint8_t(generator());
        break;
    case 4:
    case 5:
        put_edge_digits(bytes);
        break;
    default:
        put_edge_value(bytes);
    }
}

void run(const Bytes &input)
{
    // In a block of exactly its size, so that a byte too far is found.
    const std::unique_ptr<uint8_t[]> block(new uint8_t[input.size()]);
    std::copy(input.begin(), input.end(), block.get());
    LLVMFuzzerTestOneInput(block.get(), input.size());
}

void keep_input()
{
    std::ofstream("fuzz-failure", std::ios::binary)
        .write(reinterpret_cast<const char *>(current.data()), std::streamsize(current.size()));
    fprintf(stderr, "The input is in %s/fuzz-failure\n", std::filesystem::current_path().c_str());
}
} // namespace

int main(int argc, char **argv)
{
    if (argc == 2) {
        run(read_file(argv[1]));
        return 0;
    }
    if (argc != 3) {
        fprintf(stderr, "%s CORPUS SECONDS, or one input\n", argv[0]);
        return 2;
    }
    __sanitizer_set_death_callback(keep_input);
    const std::vector<Bytes> corpus = read_corpus(argv[1]);
    for (const Bytes &seed : corpus)
        run(current = seed);

    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(atoi(argv[2]));
    long runs = 0;
    for (; std::chrono::steady_clock::now() < end; ++runs) {
        current = corpus[below(corpus.size())];
        for (size_t changes = 1 + below(5); changes; --changes)
            mutate(&current, corpus);
        run(current);
    }
    printf("%ld inputs\n", runs);
}
