#include "support.hpp"

#include <fcntl.h>
#include <sys/wait.h>
#include <unistd.h>

namespace orvane {
namespace {

// A window of its own: the program `calls`, which stands beside this one.
class Window {
public:
    explicit Window(const path& folder) {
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
    ~Window() {
        fclose(to_), fclose(from_);
        waitpid(process_, nullptr, 0);
    }
    Window(const Window&) = delete;

    void ask(const string& message) { fputs((message + "\n").c_str(), to_), fflush(to_); }
    string answer() {
        char* line = nullptr;
        size_t room = 0;
        ssize_t size = getline(&line, &room, from_);
        string text(line, size > 0 ? size - 1 : 0);
        free(line);
        return text;
    }
    string call(const string& message) { return ask(message), answer(); }

private:
    pid_t process_;
    FILE *to_, *from_;
};

TEST(TwoWindows, TakeNumbersAndAuditEntriesInTurn) {
    TemporaryFolder temporary;
    Window first(temporary.folder), second(temporary.folder);
    json::value created = json::parse(first.call(R"({"call":"create_company","args":{"name":"A","profile":"negocio"}})"));
    string open = fmt::format(R"({{"call":"open_company","args":{{"uid":"{}"}}}})", at(created, "/ok/company/uid"));
    for (auto* window : {&first, &second}) EXPECT_THAT(window->call(open), testing::StartsWith("{\"ok\""));

    constexpr int rounds = 50;
    auto rate = [](int round, int day) {
        return fmt::format(R"({{"call":"set_rate","args":{{"currency":"USD","date":"20{:02}-01-{:02}","rateE6":1}}}})", round, day);
    };
    for (int round = 0; round < rounds; ++round) first.ask(rate(round, 1)), second.ask(rate(round, 2));
    for (int round = 0; round < rounds; ++round)
        for (auto* window : {&first, &second}) EXPECT_EQ(window->answer(), R"({"ok":null})");
    for (auto* window : {&first, &second})
        EXPECT_EQ(window->call(R"({"call":"verify_audit"})"), R"({"ok":{"entries":101,"ok":true,"broken_at":null}})");
}

TEST(TwoWindows, ABusyBusinessIsNoWrongKeyAndCanBeUsedAgain) {
    TemporaryFolder temporary;
    Window first(temporary.folder), second(temporary.folder);
    json::value created = json::parse(first.call(R"({"call":"create_company","args":{"name":"A","profile":"negocio"}})"));
    string open = fmt::format(R"({{"call":"open_company","args":{{"uid":"{}"}}}})", at(created, "/ok/company/uid"));
    first.call(open), second.call(open);
    string rate = R"({"call":"set_rate","args":{"currency":"USD","date":"2025-01-01","rateE6":1}})";
    first.call(R"({"sql":"BEGIN IMMEDIATE"})");
    EXPECT_THAT(second.call(open), testing::StartsWith("{\"ok\""));  // reading waits for nobody
    second.call(R"({"sql":"PRAGMA busy_timeout = 50"})");
    EXPECT_EQ(second.call(rate), R"({"refused":{"code":"base_de_datos","message":"Error de base de datos: )"
                                 R"(otra ventana u otro programa la está usando; espera un momento y vuelve a intentar"}})");
    first.call(R"({"sql":"COMMIT"})");
    EXPECT_EQ(second.call(rate), R"({"ok":null})");
}

}  // namespace
}  // namespace orvane
