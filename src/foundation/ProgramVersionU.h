// The version of this program. Files, and the folder of the user's preferences, carry its number,
// so that a later version knows what to bring up to date.
#pragma once

inline constexpr int CurrentVersion = 3540;
inline constexpr char VersionText[] = "3.54";
inline constexpr char ReleaseDateText[] = "31st December 2025";
