// A program that runs beside the show and ends with it. Qt's own way to start one copies the tables of our
// memory: after that each page that the player writes costs a fault, and the picture stands still.
#pragma once

#include <QStringList>
#include <sys/types.h>

class ChildProgram
{
public:
    ChildProgram() = default;
    ChildProgram(const ChildProgram &) = delete;
    ~ChildProgram();

    // Starts a program in a folder, with an empty standard input. `command` has its name, then its arguments.
    // Returns what went wrong, or nothing.
    QString start(const QStringList &command, const QString &folder);
    // Waits for the program, and takes what it writes. True once it has ended.
    bool waitForEnd(int milliseconds);
    void kill();

    pid_t id() const { return pid; }
    bool hasCrashed() const;
    int exitCode() const; // the number of the signal when the program has crashed

    // Output of the program that nobody has taken yet.
    QByteArray output;
    QByteArray errorOutput;

private:
    struct Pipe {
        int ours = -1, theirs = -1;

        Pipe();
        ~Pipe();
        static void close(int &end);
        bool read(QByteArray &text); // false at the end of the pipe
    };

    void readPipes();

    Pipe outputPipe, errorPipe;
    pid_t pid = -1;
    bool ended = true;
    int status = 0;
};
