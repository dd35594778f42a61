#include "engine/base/CrashNote.h"

#include "engine/base/Lifeline.h"
#include "engine/base/LogFile.h"
#include "engine/base/StackTrace.h"

#include <array>
#include <atomic>
#include <csignal>
#include <cstring>
#include <dlfcn.h>
#include <exception>
#include <fcntl.h>
#include <fmt/format.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <ucontext.h>
#include <unistd.h>

// Signal handlers must do without the heap and without locks, since those may be what is broken.
namespace {

constexpr struct {
    int number;
    const char* meaning;
} Signals[] = {{SIGSEGV, "a segmentation fault"},
               {SIGBUS, "a bus error"},
               {SIGILL, "an illegal instruction"},
               {SIGFPE, "an arithmetic fault"},
               {SIGABRT, "an abort"}};

struct Text {
    std::array<char, 16000> letters; // less than a pipe holds
    size_t size = 0;

    template <class... Args>
    void Add(fmt::format_string<Args...> format, Args&&... args) {
        size_t room = letters.size() - size;
        auto written = fmt::format_to_n(letters.data() + size, room, format, std::forward<Args>(args)...);
        size += std::min(room, written.size);
    }
};

std::array<char, 4096> s_path;
std::array<char, 500> s_reason;
std::atomic<pid_t> s_crashing;     // the first thread to crash
std::array<char, 1 << 18> s_stack; // for the handler, in case the usual one is full
Text s_cause, s_functions, s_readable;

void Write(int file, const Text& text) {
    for (size_t done = 0; done < text.size;) {
        ssize_t count = write(file, text.letters.data() + done, text.size - done);
        if (count <= 0) return;
        done += size_t(count);
    }
}

// Demangles functions' names, using one of the compiler's tools.
void MakeReadable(const Text& raw, Text& readable) {
    int in[2], out[2];
    if (pipe(in) != 0 || pipe(out) != 0) return;
    Write(in[1], raw);
    close(in[1]);
    pid_t child = _Fork();
    if (child == 0) {
        dup2(in[0], STDIN_FILENO);
        dup2(out[1], STDOUT_FILENO);
        execl("/usr/bin/c++filt", "c++filt", "--no-params", nullptr);
        _exit(1);
    }
    close(out[1]);
    while (readable.size < readable.letters.size()) {
        ssize_t count =
            read(out[0], readable.letters.data() + readable.size, readable.letters.size() - readable.size);
        if (count <= 0) break;
        readable.size += size_t(count);
    }
    close(out[0]);
    if (child > 0) waitpid(child, nullptr, 0);
}

void TellCause(int signal, const siginfo_t& facts, Text& note) {
    const char* meaning = "a signal";
    for (const auto& each : Signals)
        if (each.number == signal) meaning = each.meaning;
    char thread[16] = "";
    prctl(PR_GET_NAME, thread);
    note.Add("{} {} in thread '{}'", CrashMark, meaning, thread);
    if (signal == SIGSEGV || signal == SIGBUS) note.Add(", at address {}", facts.si_addr);
    if (s_reason[0]) note.Add(", since {}", s_reason.data());
    note.Add("\n");
}

void ListFunctions(ucontext_t& context, Text& note) {
    // A call to something that isn't code leaves its caller on the stack. The list starts there, as if that
    // call had returned.
    greg_t &code = context.uc_mcontext.gregs[REG_RIP], &stack = context.uc_mcontext.gregs[REG_RSP];
    greg_t codeBefore = code, stackBefore = stack;
    Dl_info ignored;
    if (!dladdr(reinterpret_cast<void*>(code), &ignored)) {
        code = *reinterpret_cast<greg_t*>(stack);
        stack += sizeof(greg_t);
    }

    std::array<void*, 64> places;
    int count = CaptureStack(places.data(), int(places.size())), first = 0;
    for (int i = 0; i < count; ++i)
        if (greg_t(places[i]) == code) first = i; // those before it are the handler's
    for (int i = first; i < count; ++i) {
        FunctionPlace function = FunctionAt(places[i]);
        note.Add("{:3} {} +{:#x}\n", i - first, function.name, function.offset);
    }
    code = codeBefore, stack = stackBefore;
}

void End(int signal) {
    Lifeline::Pull();
    std::signal(signal, SIG_DFL); // as it would have ended without all this
    raise(signal);
}

void HandleCrash(int signal, siginfo_t* facts, void* context) {
    pid_t first = 0;
    if (!s_crashing.compare_exchange_strong(first, gettid())) {
        if (first == gettid()) End(signal); // the stack is so broken that its functions can't be listed
        while (true) pause();
    }
    constexpr int patience = 10; // seconds for all this; after that, the program ends without it
    std::signal(SIGALRM, &End);
    alarm(patience);

    int file = open(s_path.data(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0644);
    auto tell = [&](const Text& text) {
        for (int each : {file, LogFileDescriptor(), STDERR_FILENO})
            if (each >= 0) Write(each, text);
    };
    TellCause(signal, *facts, s_cause);
    tell(s_cause); // at once: if the stack is broken too, this is all there will be
    ListFunctions(*static_cast<ucontext_t*>(context), s_functions);
    MakeReadable(s_functions, s_readable);
    tell(s_readable.size ? s_readable : s_functions);

    End(signal);
}

[[noreturn]] void HandleUncaught() {
    try {
        if (std::exception_ptr error = std::current_exception()) std::rethrow_exception(error);
    } catch (const std::exception& error) {
        std::array<char, 500> reason{}; // the heap may be full
        fmt::format_to_n(reason.data(), reason.size() - 1, "nobody caught: {}", error.what());
        ExplainCrash(reason.data());
    } catch (...) {
        ExplainCrash("nobody caught something that isn't an error");
    }
    std::abort();
}
}

void ExplainCrash(std::string_view reason) { reason.copy(s_reason.data(), s_reason.size() - 1); }

void LeaveCrashNote(const std::string& path) {
    std::strncpy(s_path.data(), path.c_str(), s_path.size() - 1);
    void* place = nullptr;
    CaptureStack(&place, 1); // loads now whatever these need
    FunctionAt(place);

    stack_t stack{.ss_sp = s_stack.data(), .ss_size = s_stack.size()};
    sigaltstack(&stack, nullptr);
    struct sigaction action {};
    action.sa_sigaction = &HandleCrash;
    action.sa_flags = SA_SIGINFO | SA_ONSTACK | SA_NODEFER; // a crash in the handler gets there too
    for (const auto& each : Signals) sigaction(each.number, &action, nullptr);
    std::set_terminate(&HandleUncaught);
}
