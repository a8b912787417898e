#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>

#include "engine/core/async/Routine.h"

namespace Talvaro
{

class Application;
class FileStore;

enum class ServiceStatus
{
	Success,
	NotSignedIn,
	NoConnection,
	Refused,
};
const char *StatusName(ServiceStatus status);

// The steps that `fail` can make fail.
enum class ServiceStep
{
	SignIn,
	Open,
	Read,
	Commit,
	Delete,
	ReportScore,
};

// A stand-in for the services of a games platform, on this machine: app.Get<GameServices>(). Each answer comes a frame
// later, as from a network.
class GameServices
{
public:
	explicit GameServices(Application &app);
	~GameServices();

	bool IsSignedIn() const { return isSignedIn; }
	Task<bool> SignIn();
	void SignOut() { isSignedIn = false; }

	// Cloud files. Opening one that does not exist succeeds, as does reading it: there are no bytes then.
	Task<ServiceStatus> Open(std::string name);
	struct Content
	{
		ServiceStatus status;
		std::string bytes;
	};
	Task<Content> Read(std::string name);
	Task<ServiceStatus> Commit(std::string name, std::string bytes);
	Task<ServiceStatus> Delete(std::string name);

	// Each board keeps the player's best score, 0 at first.
	Task<bool> ReportScore(std::string board, std::int64_t score);
	std::int64_t Score(const std::string &board) const;
	void ShowScores(); // in the log, since there is no platform to show them

	// Where the cloud files lie; at first in "cloud" below the data folder. Peers with the same store share an account.
	std::shared_ptr<FileStore> cloud;

	// Makes a step fail from now on, or, with Success, work again.
	void Fail(ServiceStep step, ServiceStatus status) { failures[step] = status; }

private:
	ServiceStatus Try(ServiceStep step) const;

	std::map<ServiceStep, ServiceStatus> failures;
	bool isSignedIn = false;
};

}
