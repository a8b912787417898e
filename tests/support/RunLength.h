#pragma once

#include <cstdlib>

namespace Talvaro
{

// Tests of random play are short unless TALVARO_TEST_LONG is set.
inline bool IsLongRun()
{
	return std::getenv("TALVARO_TEST_LONG") != nullptr;
}

inline int RunLength(int usual, int full)
{
	return IsLongRun() ? full : usual;
}

}
