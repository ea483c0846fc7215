#include "media/src/convert/child_program.h"

#include <QElapsedTimer>
#include <QFile>
#include <cerrno>
#include <csignal>
#include <fcntl.h>
#include <poll.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>
#include <utility>
#include <vector>

// How long to wait for the end of a program whose pipes are closed: they close a moment before the program
// ends.
static constexpr int LAST_MOMENT_MS = 2;

// ---- Pipes -----------------------------------------------------------------------------------------------

// A program that was started without standard streams gives their numbers to the next files it opens. Such a
// pipe would be closed, or replaced by another, when the child gets its own streams.
static int above_standard_streams(int end)
{
    if (end < 0 || end > STDERR_FILENO)
        return end;
    const int higher = fcntl(end, F_DUPFD_CLOEXEC, STDERR_FILENO + 1);
    ::close(end);
    return higher;
}

ChildProgram::Pipe::Pipe()
{
    int ends[2];
    if (pipe2(ends, O_CLOEXEC) != 0)
        return;
    ours = above_standard_streams(ends[0]);
    theirs = above_standard_streams(ends[1]);
    fcntl(ours, F_SETFL, O_NONBLOCK);
}

ChildProgram::Pipe::~Pipe()
{
    close(ours);
    close(theirs);
}

void ChildProgram::Pipe::close(int &end)
{
    if (end >= 0)
        ::close(std::exchange(end, -1));
}

bool ChildProgram::Pipe::read(QByteArray &text)
{
    char block[4096];
    for (;;) {
        const ssize_t size = ::read(ours, block, sizeof block);
        if (size > 0)
            text.append(block, int(size));
        else if (size == 0 || errno != EINTR)
            return size != 0 && errno == EAGAIN;
    }
}

// ---- Starting --------------------------------------------------------------------------------------------

namespace
{

struct Launch {
    char *const *arguments;
    const char *folder;
    int input, output, errors;
    pid_t parent;
};

// Runs in the child process, which works in our memory until the program replaces it, while our thread waits.
// So it may only make system calls.
[[noreturn]] void become_program(const Launch &launch, volatile int &problem)
{
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    if (getppid() != launch.parent) // our process had ended before the call of prctl
        _exit(1);
    if (dup2(launch.input, STDIN_FILENO) >= 0 && dup2(launch.output, STDOUT_FILENO) >= 0 &&
        dup2(launch.errors, STDERR_FILENO) >= 0 && chdir(launch.folder) == 0)
        execvp(launch.arguments[0], launch.arguments);
    problem = errno;
    _exit(1);
}

} // namespace

QString ChildProgram::start(const QStringList &command, const QString &folder)
{
    std::vector<QByteArray> words;
    for (const QString &word : command)
        words.push_back(QFile::encodeName(word));
    std::vector<char *> arguments;
    for (QByteArray &word : words)
        arguments.push_back(word.data());
    arguments.push_back(nullptr);
    const QByteArray folder_name = QFile::encodeName(folder);
    int nothing = above_standard_streams(open("/dev/null", O_RDONLY | O_CLOEXEC));
    const Launch launch{arguments.data(),  folder_name.constData(), nothing,
                        outputPipe.theirs, errorPipe.theirs,        getpid()};

    volatile int problem = 0;
    const pid_t child = vfork();
    if (child == 0)
        become_program(launch, problem);
    if (child < 0)
        problem = errno;
    Pipe::close(nothing);
    Pipe::close(outputPipe.theirs);
    Pipe::close(errorPipe.theirs);
    pid = child;
    ended = child < 0;
    return problem == 0 ? QString() : qt_error_string(problem);
}

// ---- Running ---------------------------------------------------------------------------------------------

ChildProgram::~ChildProgram()
{
    kill();
    if (!ended)
        waitpid(pid, &status, 0);
}

void ChildProgram::kill()
{
    if (!ended)
        ::kill(pid, SIGKILL);
}

void ChildProgram::readPipes()
{
    for (auto [pipe, text] : {std::pair(&outputPipe, &output), std::pair(&errorPipe, &errorOutput)}) {
        if (pipe->ours >= 0 && !pipe->read(*text))
            Pipe::close(pipe->ours);
    }
}

bool ChildProgram::waitForEnd(int milliseconds)
{
    QElapsedTimer time;
    time.start();
    while (!ended && time.elapsed() < milliseconds) {
        // -1, a pipe that is closed, is ignored by poll.
        pollfd pipes[] = {{outputPipe.ours, POLLIN, 0}, {errorPipe.ours, POLLIN, 0}};
        const bool is_closed = outputPipe.ours < 0 && errorPipe.ours < 0;
        poll(pipes, std::size(pipes), is_closed ? LAST_MOMENT_MS : int(milliseconds - time.elapsed()));
        // Read the pipes after waitpid: when the program has ended, its last output is in them.
        ended = waitpid(pid, &status, WNOHANG) != 0;
        readPipes();
    }
    return ended;
}

bool ChildProgram::hasCrashed() const
{
    return WIFSIGNALED(status);
}

int ChildProgram::exitCode() const
{
    return hasCrashed() ? WTERMSIG(status) : WEXITSTATUS(status);
}
