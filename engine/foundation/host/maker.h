#pragma once
// Whose programs these are, as their windows say it. Who hands them on sets his own here.

constexpr char MAKER_NAME[] = "Tolvane";
constexpr char MAKER_WEB_ADDRESS[] = "www.tolvane.example";
