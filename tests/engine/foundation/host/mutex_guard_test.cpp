/*
 * Destroys a mutex that another thread holds and expects the call to wait and return 0. The flag
 * is set before the unlock, so it must be true by then.
 */
#include <atomic>
#include <chrono>
#include <gtest/gtest.h>
#include <pthread.h>
#include <thread>

TEST(MutexGuard, NoMutexGoesWhileAnotherThreadHasIt)
{
    pthread_mutex_t mutex = PTHREAD_MUTEX_INITIALIZER;
    std::atomic<bool> locked = false, unlocking = false;
    std::thread other([&] {
        pthread_mutex_lock(&mutex);
        locked = true;
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
        unlocking = true;
        pthread_mutex_unlock(&mutex);
    });
    while (!locked)
        std::this_thread::yield();
    EXPECT_EQ(pthread_mutex_destroy(&mutex), 0);
    EXPECT_TRUE(unlocking);
    other.join();
}
