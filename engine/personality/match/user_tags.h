// The user's own marks on fixture types of the head index, kept in "userheads.csv".
#pragma once

int headidx_read_user_tags(const char *path); // 0 when the file can't be opened
