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
// Thread-safe; never throws.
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

// Messages below this level are dropped. The default is Info.
void SetLogLevel(LogLevel lowest);

// Receives every log message during its lifetime. The callback runs on the thread that logs.
class LogListener
{
public:
	using Callback = std::function<void(LogLevel, const std::string &)>;
	explicit LogListener(Callback callback);
	~LogListener();
	LogListener(const LogListener &) = delete;
	LogListener &operator=(const LogListener &) = delete;

private:
	friend void WriteLog(LogLevel, std::string_view);
	Callback callback;
};

}
