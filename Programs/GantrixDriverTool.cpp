// Runs as root, so it stands alone: it links nothing of ours, and nothing that its caller says reaches it.

#include "DriverRules.h"

#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <optional>
#include <vector>

namespace
{

namespace fs = std::filesystem;

constexpr auto usage = R"(sudo GantrixDriverTool

Lets whoever sits at this computer use pads with Gantrix, and send keys and clicks. Any program of that user can then
type and click. It writes /etc/udev/rules.d/70-gantrix.rules and /etc/modules-load.d/gantrix.conf; remove these to undo it.
)";

bool fail(const std::string &what, const std::string &reason)
{
    std::fprintf(stderr, "%s: %s\n", what.c_str(), reason.c_str());
    return false;
}

std::optional<std::string> contentOf(const fs::path &path)
{
    std::ifstream file(path);
    return file ? std::optional(std::string(std::istreambuf_iterator(file), {})) : std::nullopt;
}

/// Of the files of one name the system takes the first that it finds in these places.
bool install(const fs::path &name, const std::string &text)
{
    for (const fs::path place : {"/etc", "/usr/local/lib", "/usr/lib", "/lib"}) {
        if (const auto present = contentOf(place / name)) {
            if (present == text)
                return true;
            break;
        }
    }
    const fs::path path = "/etc" / name, unfinished = path.string() + ".new";
    std::error_code error;
    fs::create_directories(path.parent_path(), error);
    if (!(std::ofstream(unfinished) << text << std::flush))
        return fail(path, std::strerror(errno));
    fs::rename(unfinished, path, error);
    return !error || fail(path, error.message());
}

bool run(std::vector<const char *> words)
{
    words.push_back(nullptr);
    const pid_t child = ::fork();
    if (child == 0) {
        ::execvp(words[0], const_cast<char **>(words.data()));
        fail(words[0], std::strerror(errno));
        ::_exit(1);
    }
    int status = 0;
    if (child < 0 || ::waitpid(child, &status, 0) < 0)
        return fail(words[0], std::strerror(errno));
    return status == 0;
}

/// udevd drops a request that reaches it just after it has taken the connection, about one in a hundred on a
/// busy computer, and `udevadm` mostly doesn't know. All would stay closed until a restart. Once the rules
/// are read, another request does nothing.
bool reloadRules()
{
    bool isTaken = false;
    for (int request = 0; request < 3; ++request)
        isTaken |= run({"udevadm", "control", "--reload"});
    return isTaken;
}

} // namespace

int main(int argc, char **)
{
    if (argc != 1 || ::geteuid() != 0) {
        std::fputs(usage, stderr);
        return 2;
    }
    ::clearenv();
    ::setenv("PATH", "/usr/sbin:/usr/bin:/sbin:/bin", 1);
    ::umask(022);

    // Each step is of use without the others: a kernel may have only one of the modules.
    bool isDone = install("udev/rules.d/70-gantrix.rules", driverRules);
    isDone &= install("modules-load.d/gantrix.conf", "uinput\nuhid\n");
    isDone &= reloadRules();
    for (const char *module : {"uinput", "uhid"})
        isDone &= fs::exists(fs::path("/sys/class/misc") / module) || run({"modprobe", module});
    isDone &= run({"udevadm", "trigger", "--subsystem-match=misc", "--subsystem-match=hidraw"});
    run({"udevadm", "settle", "--timeout=10"}); // it may wait in vain for devices that are none of ours
    if (isDone)
        std::puts("Done.");
    return !isDone;
}
