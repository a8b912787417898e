#pragma once

#include <atomic>
#include <functional>
#include <mutex>
#include <set>
#include <string>
#include <string_view>

namespace Talvaro::MMO
{

// Writes one line for each reason why jobs can't use the database and one when they can again, however many fail
// meanwhile.
// Thread-safe.
class OutageLog
{
public:
	// A job reports its outcome with the revision of its start, so that one which was under way when the database went
	// or came back tells nothing about the time since.
	int Revision() const { return revision; }
	void ReportLost(int since, std::string_view job, std::string_view reason);
	// Only a job of a kind that has failed ends the outage: on a full disk, reads still succeed.
	void ReportAnswer(int since, std::string_view job);

private:
	std::mutex mutex;
	std::atomic<int> revision = 0; // odd during an outage
	std::set<std::string, std::less<>> reasons, failedJobs; // of this outage
};

}
