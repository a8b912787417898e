/*
 * Collects the warnings and errors logged while an object lives, under a lock so that several
 * threads may log.
 */
#pragma once

#include <mutex>
#include <string>
#include <vector>

#include "engine/core/text/Log.h"

namespace Talvaro::MMO
{

// Captures log output during its lifetime.
class LogCapture
{
public:
	// Warnings and errors.
	std::vector<std::string> Problems() const
	{
		const std::lock_guard lock(mutex);
		return problems;
	}

private:
	mutable std::mutex mutex;
	std::vector<std::string> problems;
	// Declared last, so the mutex and list exist before it and outlive it.
	LogListener listener{[this](LogLevel level, const std::string &line)
						 {
							 const std::lock_guard lock(mutex);
							 if (level >= LogLevel::Warning)
								 problems.push_back(line);
						 }};
};

}
