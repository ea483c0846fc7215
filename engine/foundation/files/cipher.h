// The cipher of icon files and 3D models: a chain of SHA-1 digests over a nonce of the file and a salt.
#pragma once

#include <QByteArray>

// The same for every file. Files can be read only with the salt that they were written with.
extern QByteArray cipher_salt;

QByteArray cipher_encrypt_with_nonce(const QByteArray &data);
QByteArray cipher_decrypt(const QByteArray &container); // empty when it is no container

QByteArray cipher_random_nonce();
QByteArray cipher_encrypt(QByteArray nonce, const QByteArray &data);
// Works in both directions. Changes the key.
QByteArray cipher_keystream_xor(QByteArray &key, const QByteArray &data);
