#pragma once

#include <deque>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/scene/Component.h"
#include "engine/core/text/Log.h"

namespace Talvaro
{

class ScrollView;
class Text;

}

namespace Talvaro::MMO
{

enum class LogType
{
	Error,
	Assert,
	Warning,
	Log,
	Exception,
};

// Where a peer keeps its log files: app.Get<LogFolder>(). Empty: it writes none.
struct LogFolder
{
	std::string path;
};

// While enabled, appends every log message to a file in the log folder. A server with a window also shows the latest.
class LogGUI : public Component
{
public:
	struct LogData
	{
		std::string logText;
		Color logColor;
	};

	static void Describe(ClassInfo<LogGUI> &c);

	std::string logFileName = "log";
	int logAreaHeight = 100; // pixels
	bool openLogDir = false; // shows the folder when logging starts
	int showLogSize = 20;    // messages kept on screen
	Ref<ScrollView> logArea;
	Ref<Text> logLinePrefab;

	// Thread-safe.
	void HandleLog(LogType type, std::string_view tag, std::string_view message);

	std::vector<LogData> LogList() const; // oldest first

protected:
	void OnEnable() override;
	void OnDisable() override;
	void OnLateUpdate() override;

private:
	void HandleLogLine(LogLevel level, std::string_view line);
	bool AppendToFile(std::string_view text) const;

	std::string logSavePath;
	std::vector<Ref<Text>> labels;

	mutable std::mutex mutex; // guards the file and the two members below
	std::deque<LogData> logList;
	bool shouldScrollToBottom = false;

	std::optional<LogListener> listener; // last, so that it ends first
};

}
