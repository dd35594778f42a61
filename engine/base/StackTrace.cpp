#include "engine/base/StackTrace.h"

#include "engine/base/Log.h"

#include <cstdio>
#include <cstdlib>
#include <dlfcn.h>
#include <execinfo.h>
#include <fstream>
#include <map>
#include <memory>
#include <unistd.h>

int CaptureStack(void** places, int most) { return backtrace(places, most); }

std::vector<std::vector<CodePlace>> DescribePlaces(const std::vector<void*>& places) {
    std::vector<std::vector<CodePlace>> described(places.size());

    // addr2line counts from the start of the program in memory. Libraries are told by their name alone.
    Dl_info own;
    dladdr(reinterpret_cast<void*>(&DescribePlaces), &own);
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
        std::ofstream out(list);
        for (auto place = wanted.begin(); place != wanted.end(); place = wanted.upper_bound(place->first))
            out << fmt::format("{:#x}\n", place->first);
    }
    std::string program = fmt::format("/proc/{}/exe", getpid());
    std::string command = fmt::format("addr2line -aifCe {} < {} 2>/dev/null", program, list);
    std::unique_ptr<FILE, int (*)(FILE*)> answer(popen(command.c_str(), "r"), pclose);

    // The address, then two lines for each function: its name, its file and line.
    std::string text, function;
    std::vector<CodePlace> found;
    uintptr_t address = 0;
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
            found.push_back({std::exchange(function, {}), text.substr(0, colon), std::atoi(text.c_str() + colon + 1)});
        }
        text.clear();
    }
    keep();
    unlink(list);
    return described;
}
