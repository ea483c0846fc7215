// The engine's way to the program that holds it. host_functions.def lists the calls.
#pragma once

#include <QVector>
#include <cstddef>
#include <cstdint>
#include <cstdio>

#include "engine/foundation/host/logger.h"
#include "engine/foundation/host/variants.h"

class QImage;
class QString;
struct Automation;
struct Curve;
struct CueStack;
struct Scene;

// Called like functions. A program that wants more than the default gives them functions of its own.
#define HOST_FUNCTION(result, name, parameters, otherwise) extern result(*name) parameters;
#include "engine/foundation/host/host_functions.def"
#undef HOST_FUNCTION

extern int (*host_info_message)(const char *format, ...) __attribute__((format(printf, 1, 2)));
extern int (*host_error_message)(const char *format, ...) __attribute__((format(printf, 1, 2)));

// An error in a file that is read or written. Takes what printf takes.
constexpr int HOST_ERROR_FILE = 35;
#define host_log_file_error(...) host_log_error(HOST_ERROR_FILE, 0, 0, __VA_ARGS__)

// Like fgets and fread. The label says what is read.
char *host_fgets(char *buffer, int size, FILE *file, const char *label);
size_t host_fread(void *buffer, size_t size, size_t count, FILE *file, const char *label);

// Runs a line through "sh -c" and waits. Never give it a text from outside.
void host_run_shell_command(const QString &command);
