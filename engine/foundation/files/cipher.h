// The cipher of icon files and 3D models: a chain of SHA-1 digests over a nonce of the file and a salt.
#pragma once

#include <QByteArray>

// Files can be read only with the salt that they were written with. The engine's own stands in the file
// "cipher_salt" beside the other settings of the programs, 13 characters long; without it the default holds.
// Files that come with the programs always have the default.
extern const QByteArray cipher_default_salt;
const QByteArray &cipher_salt();

QByteArray cipher_encrypt_with_nonce(const QByteArray &data, const QByteArray &salt = cipher_salt());
// Empty when the container is damaged.
QByteArray cipher_decrypt(const QByteArray &container, const QByteArray &salt = cipher_salt());

QByteArray cipher_random_nonce();
QByteArray cipher_encrypt(const QByteArray &nonce, const QByteArray &data,
                          const QByteArray &salt = cipher_salt());
// Works in both directions. Changes the key, which begins as the nonce.
QByteArray cipher_keystream_xor(QByteArray &key, const QByteArray &data,
                                const QByteArray &salt = cipher_salt());
