/*
 * Writes log lines to standard error and passes them on to the registered listeners. WriteLog is
 * the common path: it drops lines below the lowest level, lets IsOnlyCounted hold back repeated
 * problems, then writes and calls the listeners. The settings are atomics and the shared tables
 * have their own mutexes, so that several threads can log at once.
 */
#include "engine/core/text/Log.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <map>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

#include <spdlog/sinks/stdout_color_sinks.h>
#include <spdlog/spdlog.h>

#include "engine/core/text/LogLimit.h"
#include "engine/core/text/LogPrefix.h"

namespace Talvaro
{

namespace
{

std::atomic<LogLevel> lowestLevel{LogLevel::Info};

constexpr const char *linePattern = "%H:%M:%S.%e %^%L%$ ";

spdlog::logger &Logger()
{
	// Leaked on purpose: other threads and static destructors may still log.
	static spdlog::logger &logger = *[]
	{
		auto *created = new spdlog::logger("game", std::make_shared<spdlog::sinks::stderr_color_sink_mt>());
		created->set_pattern(std::string(linePattern) + "%v");
		// WriteLog has already filtered by level, so the logger itself lets everything pass.
		created->set_level(spdlog::level::trace);
		created->set_error_handler([](const std::string &) {});
		created->flush_on(spdlog::level::warn);
		return created;
	}();
	return logger;
}

struct Listeners
{
	// Recursive, because a listener's callback runs under this lock and may log or create a
	// listener itself.
	std::recursive_mutex mutex;
	std::vector<LogListener *> all;
};

Listeners &AllListeners()
{
	static Listeners &listeners = *new Listeners;
	return listeners;
}

// Strangers can cause some warnings and errors at will, which would fill the disk. Of one kind, a minute has so many
// lines; the others are counted.
constexpr int maxProblemsPerMinute = 100;
std::atomic<bool> limitsProblems{true};

struct ProblemCounts
{
	std::mutex mutex;
	std::chrono::steady_clock::time_point minuteEnd;
	std::map<std::string, int> byKind;
};

// Returns true if the line is over its kind's limit and must not be written. The first call after
// a minute has ended also reports what was held back: 130 lines of one kind give 100 written ones
// and a summary with "30 more lines".
bool IsOnlyCounted(LogLevel level, std::string_view message)
{
	static ProblemCounts &counts = *new ProblemCounts;
	std::unique_lock lock(counts.mutex);
	if (const auto now = std::chrono::steady_clock::now(); now >= counts.minuteEnd)
	{
		counts.minuteEnd = now + std::chrono::minutes(1);
		const auto lastMinute = std::exchange(counts.byKind, {});
		// WriteLog comes back into this function, so holding the lock would deadlock. The new
		// minuteEnd is already set, which keeps the nested call from reporting again.
		lock.unlock();
		for (const auto &[kind, count] : lastMinute)
			if (count > maxProblemsPerMinute)
				WriteLog(LogLevel::Warning, fmt::format("{}... {} more lines", kind, count - maxProblemsPerMinute));
		lock.lock();
	}
	if (level < LogLevel::Warning || !limitsProblems)
		return false;
	// Names and numbers come after its kind.
	const std::string_view kind = message.substr(0, message.find_first_of(":0123456789"));
	return ++counts.byKind[std::string(kind)] > maxProblemsPerMinute;
}
}

void WriteLog(LogLevel level, std::string_view message)
{
	if (level < lowestLevel)
		return;
	// Indexed by LogLevel, so the order must match that enum.
	constexpr spdlog::level::level_enum levels[] = {spdlog::level::debug, spdlog::level::info, spdlog::level::warn,
													spdlog::level::err};
	try
	{
		if (IsOnlyCounted(level, message))
			return;
		Logger().log(levels[static_cast<int>(level)], spdlog::string_view_t(message.data(), message.size()));
		auto &listeners = AllListeners();
		const std::lock_guard lock(listeners.mutex);
		if (listeners.all.empty())
			return;
		const std::string text(message);
		// Iterates over a copy, since a callback that creates a listener changes the original
		// vector.
		for (LogListener *listener : std::vector(listeners.all))
			listener->callback(level, text);
	}
	catch (...)
	{
		// There is nowhere to report a logging failure.
	}
}

void SetLogPrefix(std::string_view prefix)
{
	std::string pattern = linePattern;
	// A percent sign starts a flag in the pattern, so it is doubled: "50%" becomes "50%%".
	for (const char c : prefix)
		pattern += c == '%' ? "%%" : std::string(1, c);
	Logger().set_pattern(pattern + "%v");
}

void SetLogLevel(LogLevel lowest)
{
	lowestLevel = lowest;
}

void LiftLogLimit()
{
	limitsProblems = false;
}

LogListener::LogListener(Callback value) : callback(std::move(value))
{
	auto &listeners = AllListeners();
	const std::lock_guard lock(listeners.mutex);
	listeners.all.push_back(this);
}

LogListener::~LogListener()
{
	// The lock makes this wait for callbacks that are running on another thread; none can start
	// there afterwards.
	auto &listeners = AllListeners();
	const std::lock_guard lock(listeners.mutex);
	std::erase(listeners.all, this);
}

}
