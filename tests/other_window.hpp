#pragma once

#include "support.hpp"

#include <fcntl.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

namespace orvane {

// A window of its own: the program `calls`, which stands beside this one.
class OtherWindow {
public:
    explicit OtherWindow(const path& folder) {
        signal(SIGPIPE, SIG_IGN);  // a window that died fails its test, not all of them
        int to[2], from[2];
        if (pipe2(to, O_CLOEXEC) != 0 || pipe2(from, O_CLOEXEC) != 0) throw std::runtime_error("no pipes");
        path program = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "calls";
        process_ = fork();
        if (process_ == 0) {
            dup2(to[0], 0), dup2(from[1], 1);
            execl(program.c_str(), program.c_str(), folder.c_str(), nullptr);
            _exit(127);
        }
        close(to[0]), close(from[1]);
        to_ = fdopen(to[1], "w");
        from_ = fdopen(from[0], "r");
    }
    ~OtherWindow() {
        fclose(to_), fclose(from_);
        waitpid(process_, nullptr, 0);
    }
    OtherWindow(const OtherWindow&) = delete;

    void ask(const string& message) { fputs((message + "\n").c_str(), to_), fflush(to_); }
    string answer() {  // nothing once it has died, also when it died in the middle of an answer
        char* line = nullptr;
        size_t room = 0;
        ssize_t size = getline(&line, &room, from_);
        string text(line, size > 0 && line[size - 1] == '\n' ? size - 1 : 0);
        free(line);
        return text;
    }
    void kill() { ::kill(process_, SIGKILL); }
    string call(const string& message) { return ask(message), answer(); }

private:
    pid_t process_;
    FILE *to_, *from_;
};

}  // namespace orvane
