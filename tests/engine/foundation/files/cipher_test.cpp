/*
 * Checks that decryption undoes encryption, that the keystream is the expected chain of SHA-1
 * digests, and that damaged containers give an empty result. A container starts with 0xC2 and a
 * big-endian nonce length, which the tests read or forge directly.
 */
#include "engine/foundation/files/cipher.h"
#include "tests/support/data_directory.h"

#include <QCryptographicHash>
#include <gtest/gtest.h>

TEST(Cipher, GivesEveryLengthBack)
{
    DataDirectory data;
    // A digest gives 20 bytes of keystream, so 19, 20 and 21 surround the first change of block.
    for (int size : {0, 19, 20, 21, 45, 4000}) {
        const QByteArray plain(size, 'p');
        const QByteArray container = cipher_encrypt_with_nonce(plain);
        EXPECT_EQ(cipher_decrypt(container), plain);
        EXPECT_EQ(uint8_t(container[0]), 0xC2);
        EXPECT_GE(container[4], 31);
        EXPECT_LE(container[4], 62);
        EXPECT_FALSE(size && container.contains(plain));
    }
    EXPECT_EQ(cipher_encrypt(QByteArray(16, 'n'), "x").at(4), 36);
}

// The first block comes from nonce and salt, the second from the key with the first digest written into it.
TEST(Cipher, ChainsItsDigests)
{
    const auto sha1 = [](const QByteArray &key) {
        return QCryptographicHash::hash(key, QCryptographicHash::Sha1);
    };
    const QByteArray salt(13, 's'), nonce(40, 'n');
    const QByteArray first = sha1(nonce + salt);
    const QByteArray second = sha1(first + nonce.mid(20) + salt);
    // The second digest is written one byte further on, so one byte of the first stays in front.
    const QByteArray third = sha1(first.left(1) + second + nonce.mid(21) + salt);
    QByteArray key = nonce;
    // Zeros come out as the bare keystream, 20 + 20 + 5 bytes.
    EXPECT_EQ(cipher_keystream_xor(key, QByteArray(45, 0), salt), first + second + third.left(5));
}

TEST(Cipher, RefusesDamagedContainers)
{
    DataDirectory data;
    const QByteArray container = cipher_encrypt_with_nonce("picture");
    EXPECT_EQ(cipher_decrypt(""), "");
    EXPECT_EQ(cipher_decrypt(container.left(20)), "");
    EXPECT_EQ(cipher_decrypt(container.left(container.size() - 1)), "");
    // The nonce has 6 bytes, fewer than the 31 expected above; the size is passed because the text
    // contains zeros.
    const QByteArray short_nonce("\xC2\0\0\0\6nonce!\0\0\0\3abc", 18);
    EXPECT_EQ(cipher_decrypt(short_nonce), "");
    EXPECT_EQ(cipher_decrypt(QByteArray("\xC2\xFF\xFF\xFF\xF0", 5)), "");
}
