// Tells the thread sanitizer what Qt's locks and queued signals order. Qt isn't built with it, so that it
// takes all that they guard for a race. The preset "threads" links this into every program.
#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QEvent>
#include <QMutex>
#include <QObject>
#include <QReadWriteLock>
#include <QThread>
#include <QThreadStorage>
#include <cstring>
#include <dlfcn.h>
#include <pthread.h>
#include <sanitizer/tsan_interface.h>

// What libraries do by themselves can't be judged, and the locks of OpenGL's end the search for deadlocks,
// and with it the program. TSAN_OPTIONS adds to these and goes before them.
extern "C" const char *__tsan_default_options()
{
    return "ignore_noninstrumented_modules=1:detect_deadlocks=0:history_size=7";
}

// Qt copies a queued signal's arguments after activate, below, has begun. Name here only what is known to be
// in order: a line hides every race with such a function in one of its stacks.
extern "C" const char *__tsan_default_suppressions()
{
    return "race:QMetaTypeFunctionHelper*::Construct\n";
}

namespace
{

template <class Function> Function next(Function, const char *name)
{
    return reinterpret_cast<Function>(dlsym(RTLD_NEXT, name));
}

void acquire(const void *object)
{
    __tsan_acquire(const_cast<void *>(object));
}

void release(const void *object)
{
    __tsan_release(const_cast<void *>(object));
}

// A queued signal's event starts as Qt 5.15's QEvent, the signal's number and its sender. Null for a function
// that was passed to invokeMethod.
const QObject *senderOf(const QEvent *event)
{
    constexpr size_t SENDER = 24;
    const QObject *sender;
    memcpy(&sender, reinterpret_cast<const char *>(event) + SENDER, sizeof sender);
    return sender;
}

// Qt deletes it after the slots that are called when the thread has finished, and only then lets those go on
// who wait for the thread.
struct ThreadEnd {
    const QThread *thread = QThread::currentThread();
    ~ThreadEnd() { release(thread); }
};

} // namespace

// ---- Locks -----------------------------------------------------------------------------------------------

void QMutex::lock() noexcept
{
    static const auto real = next((void (*)(QMutex *)) nullptr, "_ZN6QMutex4lockEv");
    real(this);
    acquire(this);
}

bool QMutex::tryLock(int timeout) noexcept
{
    static const auto real = next((bool (*)(QMutex *, int)) nullptr, "_ZN6QMutex7tryLockEi");
    const bool locked = real(this, timeout);
    if (locked) {
        acquire(this);
    }
    return locked;
}

void QMutex::unlock() noexcept
{
    static const auto real = next((void (*)(QMutex *)) nullptr, "_ZN6QMutex6unlockEv");
    release(this);
    real(this);
}

void QReadWriteLock::lockForRead()
{
    static const auto real = next((void (*)(QReadWriteLock *)) nullptr, "_ZN14QReadWriteLock11lockForReadEv");
    real(this);
    acquire(this);
}

void QReadWriteLock::lockForWrite()
{
    static const auto real =
        next((void (*)(QReadWriteLock *)) nullptr, "_ZN14QReadWriteLock12lockForWriteEv");
    real(this);
    acquire(this);
}

void QReadWriteLock::unlock()
{
    static const auto real = next((void (*)(QReadWriteLock *)) nullptr, "_ZN14QReadWriteLock6unlockEv");
    release(this);
    real(this);
}

// What std::timed_mutex waits with. GCC 12's sanitizer doesn't know it.
extern "C" int pthread_mutex_clocklock(pthread_mutex_t *mutex, clockid_t clock,
                                       const timespec *deadline) noexcept
{
    static const auto real =
        next((int (*)(pthread_mutex_t *, clockid_t, const timespec *)) nullptr, "pthread_mutex_clocklock");
    __tsan_mutex_pre_lock(mutex, __tsan_mutex_try_lock);
    const int failure = real(mutex, clock, deadline);
    __tsan_mutex_post_lock(mutex, __tsan_mutex_try_lock | (failure ? __tsan_mutex_try_lock_failed : 0), 0);
    return failure;
}

// The sanitizer looks away while its own pthread_once runs, and all that the threads of QThread::create and
// std::async do is called from there.
struct OnceCall {
    pthread_once_t *control;
    void (*routine)();
};
static thread_local OnceCall once_call;

static void call_once_and_release()
{
    const OnceCall call = once_call; // the routine may come here again
    call.routine();
    release(call.control);
}

extern "C" int pthread_once(pthread_once_t *control, void (*routine)())
{
    static const auto real = reinterpret_cast<decltype(&pthread_once)>(
        dlsym(dlopen("libc.so.6", RTLD_LAZY | RTLD_NOLOAD), "pthread_once"));
    once_call = {control, routine};
    const int result = real(control, call_once_and_release);
    acquire(control);
    return result;
}

// ---- Signals and events ----------------------------------------------------------------------------------

void QMetaObject::activate(QObject *sender, const QMetaObject *type, int signal, void **arguments)
{
    static const auto real = next((void (*)(QObject *, const QMetaObject *, int, void **)) nullptr,
                                  "_ZN11QMetaObject8activateEP7QObjectPKS_iPPv");
    release(sender);
    real(sender, type, signal, arguments);
}

bool QMetaObject::invokeMethodImpl(QObject *object, QtPrivate::QSlotObjectBase *slot, Qt::ConnectionType type,
                                   void *result)
{
    static const auto real = next(
        (bool (*)(QObject *, QtPrivate::QSlotObjectBase *, Qt::ConnectionType, void *)) nullptr,
        "_ZN11QMetaObject16invokeMethodImplEP7QObjectPN9QtPrivate15QSlotObjectBaseEN2Qt14ConnectionTypeEPv");
    release(object);
    const bool invoked = real(object, slot, type, result);
    if (type == Qt::BlockingQueuedConnection) {
        acquire(object);
    }
    return invoked;
}

void QObject::deleteLater()
{
    static const auto real = next((void (*)(QObject *)) nullptr, "_ZN7QObject11deleteLaterEv");
    release(this);
    real(this);
}

void QObject::moveToThread(QThread *thread)
{
    static const auto real =
        next((void (*)(QObject *, QThread *)) nullptr, "_ZN7QObject12moveToThreadEP7QThread");
    release(this);
    real(this, thread);
}

bool QObject::event(QEvent *event)
{
    static const auto real = next((bool (*)(QObject *, QEvent *)) nullptr, "_ZN7QObject5eventEP6QEvent");
    acquire(this);
    if (event->type() == QEvent::DeferredDelete) {
        return real(this, event); // it is gone then
    }
    if (event->type() == QEvent::MetaCall) {
        if (const QObject *sender = senderOf(event)) {
            acquire(sender);
        }
    }
    const bool handled = real(this, event);
    if (event->type() == QEvent::MetaCall) {
        release(this);
    }
    return handled;
}

// ---- Threads ---------------------------------------------------------------------------------------------

void QThread::start(Priority priority)
{
    static const auto real = next((void (*)(QThread *, Priority)) nullptr, "_ZN7QThread5startENS_8PriorityE");
    static auto *const ends = new QThreadStorage<ThreadEnd>;
    connect(
        this, &QThread::started, this, [] { ends->localData(); }, Qt::DirectConnection);
    real(this, priority);
}

bool QThread::wait(QDeadlineTimer deadline)
{
    static const auto real =
        next((bool (*)(QThread *, QDeadlineTimer)) nullptr, "_ZN7QThread4waitE14QDeadlineTimer");
    const bool ended = real(this, deadline);
    if (ended) {
        acquire(this);
    }
    return ended;
}

bool QThread::wait(unsigned long milliseconds)
{
    static const auto real = next((bool (*)(QThread *, unsigned long)) nullptr, "_ZN7QThread4waitEm");
    const bool ended = real(this, milliseconds);
    if (ended) {
        acquire(this);
    }
    return ended;
}
