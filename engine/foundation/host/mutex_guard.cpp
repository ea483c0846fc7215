// Without a graphics card Mesa draws on threads of its own, and its llvmpipe frees the lock of a finished
// picture while the thread that has finished it is still unlocking it: it asks whether the picture is ready
// without taking that lock. The program crashes then, rarely and anywhere.
//
// So the programs export this function under the name that the C library has for it (cmake/programs.cmake).
// It lets the other thread finish, and leaves the work to the library.
#include <cerrno>
#include <ctime>
#include <dlfcn.h>
#include <pthread.h>

// Long enough for any unlocking, and an end for those who destroy what they hold themselves.
static constexpr time_t LONGEST_WAIT = 1; // second

extern "C" int pthread_mutex_destroy(pthread_mutex_t *mutex)
{
    static const auto destroy =
        reinterpret_cast<decltype(&pthread_mutex_destroy)>(dlsym(RTLD_NEXT, "pthread_mutex_destroy"));
    int got = pthread_mutex_trylock(mutex);
    if (got == EBUSY) {
        timespec end;
        clock_gettime(CLOCK_REALTIME, &end);
        end.tv_sec += LONGEST_WAIT;
        got = pthread_mutex_timedlock(mutex, &end);
    }
    if (got == 0)
        pthread_mutex_unlock(mutex);
    return destroy(mutex);
}
