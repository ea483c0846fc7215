#pragma once
// The maker that the windows name. Change it here to ship the programs under another name.

constexpr char MAKER_NAME[] = "Tolvane";
constexpr char MAKER_WEB_ADDRESS[] = "www.tolvane.example";
