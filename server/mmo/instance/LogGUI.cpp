#include "server/mmo/instance/LogGUI.h"

#include <algorithm>
#include <filesystem>
#include <fstream>

#include <fmt/chrono.h>

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/platform/Processes.h"
#include "engine/ui/layout/LayoutRect.h"
#include "engine/ui/text/Text.h"
#include "engine/ui/widgets/ScrollView.h"

namespace Talvaro::MMO
{

namespace
{

struct LogStyle
{
	const char *name;
	Color color;
};

// Indexed by LogType.
const LogStyle logStyles[] = {{"Error", {1, 0, 0, 1}},
							  {"Assert", {1, 1, 1, 1}},
							  {"Warning", {1, 1, 0, 1}},
							  {"Log", {1, 1, 1, 1}},
							  {"Exception", {1, 0, 1, 1}}};

}

void LogGUI::Describe(ClassInfo<LogGUI> &c)
{
	c.Base<Component>();
	c.Fields<&LogGUI::logFileName, &LogGUI::logAreaHeight, &LogGUI::openLogDir, &LogGUI::showLogSize, &LogGUI::logArea,
			 &LogGUI::logLinePrefab>();
}

void LogGUI::HandleLog(LogType type, std::string_view tag, std::string_view message)
{
	const LogStyle &style = logStyles[static_cast<int>(type)];
	const std::lock_guard lock(mutex);
	AppendToFile(fmt::format("({}) [{}]{}\n\n", style.name, tag, message));
	logList.push_back({fmt::format("[{}] {}", tag, message), style.color});
	if (std::ssize(logList) > showLogSize)
		logList.pop_front();
	shouldScrollToBottom = true;
}

std::vector<LogGUI::LogData> LogGUI::LogList() const
{
	const std::lock_guard lock(mutex);
	return {logList.begin(), logList.end()};
}

void LogGUI::OnEnable()
{
	if (const std::string &folder = App().Get<LogFolder>().path; !folder.empty())
	{
		std::string name = logFileName;
		std::ranges::replace(name, '/', '_');
		logSavePath = folder + "/" + name + ".txt";
		std::error_code error;
		std::filesystem::create_directories(folder, error);
		if (openLogDir && !StartDetached({"xdg-open", std::filesystem::absolute(folder, error)}))
			LogWarning("[LogGUI] Can't start xdg-open: {} is not shown", folder);

		const std::tm now = fmt::localtime(std::chrono::system_clock::to_time_t(App().clock.Now()));
		if (!AppendToFile(fmt::format("\n\n -- Log Start: {:%F %T}\n", now)))
			LogWarning("[LogGUI] Can't write to {}: the log is not kept", logSavePath);
	}
	listener.emplace([this](LogLevel level, const std::string &line) { HandleLogLine(level, line); });

	if (logArea)
	{
		logArea->GetOrAdd<LayoutRect>().SetFixedSize({0.0f, static_cast<float>(logAreaHeight)});
		logArea->Self().SetActive(App().settings.hasGraphics);
	}
}

void LogGUI::OnDisable()
{
	listener.reset();
	if (logArea)
		logArea->Self().SetActive(false);
}

void LogGUI::OnLateUpdate()
{
	if (!logArea || !logLinePrefab || !logArea->IsRunning())
		return;
	{
		const std::lock_guard lock(mutex);
		if (!std::exchange(shouldScrollToBottom, false))
			return;
	}

	const std::vector<LogData> lines = LogList(); // a copy: the widgets may log
	while (labels.size() < lines.size())
		labels.push_back(&Instantiate(*logLinePrefab, {.parent = &logArea->Self()}));
	for (std::size_t i = 0; i < lines.size(); ++i)
	{
		labels[i]->Self().SetActive(true);
		labels[i]->SetText(lines[i].logText);
		labels[i]->SetColor(lines[i].logColor);
	}
	logArea->ScrollToBottom();
}

// A line begins with its tag in brackets.
void LogGUI::HandleLogLine(LogLevel level, std::string_view line)
{
	std::string_view tag = "No Tag";
	if (const std::size_t end = line.find("] "); line.starts_with('[') && end != std::string_view::npos)
	{
		tag = line.substr(1, end - 1);
		line.remove_prefix(end + 2);
	}
	const LogType type = level == LogLevel::Warning ? LogType::Warning : LogType::Log;
	HandleLog(level == LogLevel::Error ? LogType::Error : type, tag, line);
}

// The file is opened for each message, so it can be moved away while the server runs.
bool LogGUI::AppendToFile(std::string_view text) const
{
	return !logSavePath.empty() && std::ofstream(logSavePath, std::ios::app) << text << std::flush;
}

}
