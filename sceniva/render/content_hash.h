// A number that stands for what a picture is drawn from: while it stays, so does the picture.
#pragma once

#include <cstddef>
#include <functional>
#include <string_view>

class ContentHash
{
public:
    size_t sum = 0;

    void addBytes(const void *bytes, size_t size)
    {
        constexpr size_t ODD = 0x9E3779B97F4A7C15; // so that the order counts too
        sum = sum * ODD + std::hash<std::string_view>()({static_cast<const char *>(bytes), size});
    }

    // Plain values, without gaps between their parts.
    void add(const auto &...values) { (addBytes(&values, sizeof values), ...); }
};
