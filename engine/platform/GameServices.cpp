/*
 * Answers sign-in, cloud save and leaderboard requests from a local file store. The requests are
 * coroutines that wait one frame, take their outcome from StatusFor and touch `cloud` only on
 * Success. An injected failure or a missing sign-in therefore leaves the stored files unchanged.
 */
#include "engine/platform/GameServices.h"

#include <algorithm>

#include "engine/core/scene/Application.h"
#include "engine/core/text/Text.h"
#include "engine/platform/DataFolder.h"

namespace Talvaro
{

namespace
{

constexpr std::string_view scoreSuffix = ".score"; // each leaderboard is a small file among the cloud files

}

const char *StatusName(ServiceStatus status)
{
	switch (status)
	{
	case ServiceStatus::Success:
		return "Success";
	case ServiceStatus::NotSignedIn:
		return "NotSignedIn";
	case ServiceStatus::NoConnection:
		return "NoConnection";
	case ServiceStatus::Refused:
		return "Refused";
	}
	return "Unknown";
}

GameServices::GameServices(Application &app)
{
	const std::filesystem::path folder = app.settings.dataFolder;
	// An empty path keeps the files in memory. Appending "cloud" to it would instead give a folder
	// in the working directory.
	cloud = std::make_shared<FileStore>(folder.empty() ? folder : folder / "cloud");
}

GameServices::~GameServices() = default;

ServiceStatus GameServices::StatusFor(ServiceRequest request) const
{
	// An injected status comes first, so it applies whether or not the player is signed in.
	if (const auto found = failures.find(request); found != failures.end())
		return found->second;
	return isSignedIn || request == ServiceRequest::SignIn ? ServiceStatus::Success : ServiceStatus::NotSignedIn;
}

Task<bool> GameServices::SignIn()
{
	co_await NextFrame{};
	// A failed attempt also signs out a player who was signed in.
	isSignedIn = StatusFor(ServiceRequest::SignIn) == ServiceStatus::Success;
	co_return isSignedIn;
}

// The string parameters are taken by value, since a reference could dangle while the coroutine
// waits.
Task<ServiceStatus> GameServices::Open(std::string name)
{
	co_await NextFrame{};
	co_return FileStore::IsValidFileName(name) ? StatusFor(ServiceRequest::Open) : ServiceStatus::Refused;
}

Task<GameServices::Content> GameServices::Read(std::string name)
{
	co_await NextFrame{};
	const auto status = StatusFor(ServiceRequest::Read);
	co_return Content{status, status == ServiceStatus::Success ? cloud->Read(name).value_or("") : ""};
}

Task<ServiceStatus> GameServices::Commit(std::string name, std::string bytes)
{
	co_await NextFrame{};
	const auto status = StatusFor(ServiceRequest::Commit);
	if (status == ServiceStatus::Success && !cloud->Write(name, bytes))
		co_return ServiceStatus::Refused;
	co_return status;
}

Task<ServiceStatus> GameServices::Delete(std::string name)
{
	co_await NextFrame{};
	const auto status = StatusFor(ServiceRequest::Delete);
	// Remove returns true for a missing file too, so deleting one succeeds.
	if (status == ServiceStatus::Success && !cloud->Remove(name))
		co_return ServiceStatus::Refused;
	co_return status;
}

Task<bool> GameServices::ReportScore(std::string board, std::int64_t score)
{
	co_await NextFrame{};
	if (StatusFor(ServiceRequest::ReportScore) != ServiceStatus::Success)
		co_return false;
	// Writes the better of the two scores: with 120 stored, a report of 90 saves 120 again.
	co_return cloud->Write(board + std::string(scoreSuffix), std::to_string(std::max(score, Score(board))));
}

std::int64_t GameServices::Score(const std::string &board) const
{
	std::int64_t score = 0;
	ParseNumber(cloud->Read(board + std::string(scoreSuffix)).value_or("0"), score);
	return score;
}
}
