/*
 * Records the call stack as bare addresses and turns addresses into names in two ways. FunctionAt
 * searches the program's own symbol table, which is mapped once and then kept, and falls back on
 * what the dynamic linker knows. DescribePlaces instead runs addr2line on a list of addresses and
 * reads its answer, which also gives inlined functions, files and lines. Both first subtract the
 * address at which the program was loaded.
 */
#include "engine/base/StackTrace.h"

#include "engine/base/Log.h"

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <dlfcn.h>
#include <elf.h>
#include <execinfo.h>
#include <fcntl.h>
#include <fstream>
#include <map>
#include <memory>
#include <span>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

// The first call of backtrace may load a library and allocate memory, which a signal handler must
// not do. That is why it has to be called once before.
int CaptureStack(void** places, int most) { return backtrace(places, most); }

namespace {

// The program's own functions, as listed in its file, which is only read when somebody asks.
struct Functions {
    uintptr_t base = 0; // where the program begins in memory
    std::span<const Elf64_Sym> symbols;
    const char* names = nullptr;

    // Each early return leaves `symbols` empty, so FunctionAt finds nothing in its loop and goes
    // on to the linker's names.
    Functions() {
        Dl_info own;
        dladdr(reinterpret_cast<void*>(&CaptureStack), &own);
        base = uintptr_t(own.dli_fbase);
        int file = open("/proc/self/exe", O_RDONLY | O_CLOEXEC);
        struct stat facts;
        if (file < 0 || fstat(file, &facts) != 0) return;
        void* mapped = mmap(nullptr, size_t(facts.st_size), PROT_READ, MAP_PRIVATE, file, 0);
        // The mapping outlives the closed file. It is never unmapped, because `symbols` and the
        // names that FunctionAt returns point into it.
        close(file);
        if (mapped == MAP_FAILED) return;
        auto at = [&](uint64_t offset) { return static_cast<const char*>(mapped) + offset; };
        auto& header = *reinterpret_cast<const Elf64_Ehdr*>(at(0));
        std::span sections(reinterpret_cast<const Elf64_Shdr*>(at(header.e_shoff)), header.e_shnum);
        for (const Elf64_Shdr& section : sections) {
            // This is the full table, with functions that aren't exported too. A stripped program
            // has none.
            if (section.sh_type != SHT_SYMTAB) continue;
            symbols = {reinterpret_cast<const Elf64_Sym*>(at(section.sh_offset)),
                       section.sh_size / sizeof(Elf64_Sym)};
            // For a symbol table, sh_link is the index of the section with its names.
            names = at(sections[section.sh_link].sh_offset);
        }
    }
};
}

FunctionPlace FunctionAt(const void* place) {
    // Built during the first call, which opens and maps the file; later calls only read it.
    static const Functions functions;
    Dl_info info;
    if (!dladdr(place, &info)) return {"??", size_t(place)};
    if (uintptr_t(info.dli_fbase) == functions.base) {
        uint64_t wanted = uintptr_t(place) - functions.base;
        for (const Elf64_Sym& symbol : functions.symbols)
            if (ELF64_ST_TYPE(symbol.st_info) == STT_FUNC && wanted - symbol.st_value < symbol.st_size)
                return {functions.names + symbol.st_name, wanted - symbol.st_value};
    }
    if (info.dli_sname) return {info.dli_sname, uintptr_t(place) - uintptr_t(info.dli_saddr)};
    const char* slash = std::strrchr(info.dli_fname, '/');
    return {slash ? slash + 1 : info.dli_fname, uintptr_t(place) - uintptr_t(info.dli_fbase)};
}

std::vector<std::vector<CodePlace>> DescribePlaces(const std::vector<void*>& places) {
    std::vector<std::vector<CodePlace>> described(places.size());

    // addr2line counts from the start of the program in memory. Libraries are only given by name.
    Dl_info own;
    dladdr(reinterpret_cast<void*>(&DescribePlaces), &own);
    // The same address can occur several times in `places`, for example in a recursion, and each
    // index needs its answer.
    std::multimap<uintptr_t, size_t> wanted;
    for (size_t i = 0; i < places.size(); ++i) {
        Dl_info info;
        if (!dladdr(places[i], &info)) continue;
        if (info.dli_fbase == own.dli_fbase)
            wanted.emplace(uintptr_t(places[i]) - uintptr_t(own.dli_fbase), i);
        else
            described[i] = {{info.dli_sname ? info.dli_sname : "??", info.dli_fname}};
    }

    char list[] = "/tmp/eggshift-places-XXXXXX";
    int file = mkstemp(list);
    if (file < 0) return described;
    close(file);
    {
        // The block closes the file, so that everything is written before addr2line reads it.
        std::ofstream out(list);
        // Going on with upper_bound skips duplicates: each address is asked for once.
        for (auto place = wanted.begin(); place != wanted.end(); place = wanted.upper_bound(place->first))
            out << fmt::format("{:#x}\n", place->first);
    }
    // With /proc/self, addr2line would open its own program instead of this one.
    std::string program = fmt::format("/proc/{}/exe", getpid());
    std::string command = fmt::format("addr2line -aifCe {} < {} 2>/dev/null", program, list);
    std::unique_ptr<FILE, int (*)(FILE*)> answer(popen(command.c_str(), "r"), pclose);

    // The address, then two lines for each function: its name, its file and line.
    std::string text, function;
    std::vector<CodePlace> found;
    uintptr_t address = 0;
    // Gives what was collected to all places with that address. It runs when the next address
    // begins, so the last one needs the call after the loop.
    auto keep = [&] {
        for (auto [at, end] = wanted.equal_range(address); at != end; ++at) described[at->second] = found;
        found.clear();
        function.clear();
    };
    for (int letter; answer && (letter = fgetc(answer.get())) != EOF;) {
        if (letter != '\n') {
            text += char(letter);
            continue;
        }
        if (text.starts_with("0x")) {
            keep();
            address = std::strtoull(text.c_str(), nullptr, 16);
        } else if (function.empty()) {
            function = text;
        } else {
            size_t colon = text.rfind(':');
            found.push_back(
                {std::exchange(function, {}), text.substr(0, colon), std::atoi(text.c_str() + colon + 1)});
        }
        text.clear();
    }
    keep();
    unlink(list);
    return described;
}
