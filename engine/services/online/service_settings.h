// Where the outside servers are. The user names them in "servers.txt" of the data directory, a line
// "name=value" for each. While one is empty, nothing is sent there and nothing is offered from there.
#pragma once

#include <QString>

constexpr char SETTING_REPORT_SERVICE[] = "report_service";   // a whole address, ending in "/"
constexpr char SETTING_LIBRARY_SERVER[] = "library_server";   // a host
constexpr char SETTING_DOWNLOAD_SERVER[] = "download_server"; // a host
constexpr char SETTING_RELAY_DEMO_HOST[] = "relay_demo_host";
constexpr char SETTING_SUPPORT_KNOWN_HOSTS[] = "support_known_hosts"; // ssh's file of the support host's key

QString service_setting(const char *name); // reads the file
