#pragma once

#include <functional>
#include <string>
#include <string_view>

#include <fmt/core.h>

namespace Talvaro
{

enum class LogLevel
{
	Development,
	Info,
	Warning,
	Error,
};

// A line names the class, the thing and the consequence:
//   LogWarning("[BeehiveEntity] No item \"HoneyComb\": this hive stays empty");
// From any thread. A log that can't be written never fails its caller.
void WriteLog(LogLevel level, std::string_view message);

template <class... Args> void LogInfo(fmt::format_string<Args...> format, Args &&...args)
{
	WriteLog(LogLevel::Info, fmt::format(format, std::forward<Args>(args)...));
}
template <class... Args> void LogWarning(fmt::format_string<Args...> format, Args &&...args)
{
	WriteLog(LogLevel::Warning, fmt::format(format, std::forward<Args>(args)...));
}
template <class... Args> void LogError(fmt::format_string<Args...> format, Args &&...args)
{
	WriteLog(LogLevel::Error, fmt::format(format, std::forward<Args>(args)...));
}
template <class... Args> void LogDevelopment(fmt::format_string<Args...> format, Args &&...args)
{
	WriteLog(LogLevel::Development, fmt::format(format, std::forward<Args>(args)...));
}

// Lines below this level are dropped. Development lines are off at first.
void SetLogLevel(LogLevel lowest);
// Also writes to this file, from now on.
bool LogToFile(const std::string &path);

// Hears every line, on the thread that writes it, until it goes.
class LogListener
{
public:
	using Hear = std::function<void(LogLevel, const std::string &)>;
	explicit LogListener(Hear hear);
	~LogListener();
	LogListener(const LogListener &) = delete;
	LogListener &operator=(const LogListener &) = delete;

private:
	friend void WriteLog(LogLevel, std::string_view);
	Hear hear;
};

}
