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

// The requests for which SimulateFailure can inject an error.
enum class ServiceRequest
{
	SignIn,
	Open,
	Read,
	Commit,
	Delete,
	ReportScore,
};

// A local emulation of a games platform's sign-in, cloud saves and leaderboards: app.Get<GameServices>(). Every request
// completes one frame later, like a network call.
class GameServices
{
public:
	explicit GameServices(Application &app);
	~GameServices();

	bool IsSignedIn() const { return isSignedIn; }
	Task<bool> SignIn();

	// Cloud saves. Opening or reading a missing file succeeds and yields no bytes.
	Task<ServiceStatus> Open(std::string name);
	struct Content
	{
		ServiceStatus status;
		std::string bytes;
	};
	Task<Content> Read(std::string name);
	Task<ServiceStatus> Commit(std::string name, std::string bytes);
	Task<ServiceStatus> Delete(std::string name);

	// Each leaderboard keeps the player's best score, initially 0.
	Task<bool> ReportScore(std::string board, std::int64_t score);
	std::int64_t Score(const std::string &board) const;

	// The cloud storage, by default "cloud" in the data folder. Peers that share a store share an account.
	std::shared_ptr<FileStore> cloud;

	// Makes a request fail with this status from now on. Success clears the failure.
	void SimulateFailure(ServiceRequest request, ServiceStatus status) { failures[request] = status; }

private:
	ServiceStatus StatusFor(ServiceRequest request) const;

	std::map<ServiceRequest, ServiceStatus> failures;
	bool isSignedIn = false;
};

}
