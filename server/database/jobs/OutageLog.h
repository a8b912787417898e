#pragma once

#include <atomic>
#include <mutex>
#include <set>
#include <string>
#include <string_view>

namespace Talvaro::MMO
{

// Writes one line for each reason why the database doesn't answer and one when it answers again, however many jobs fail
// meanwhile.
// Thread-safe.
class OutageLog
{
public:
	// A job reports its outcome with the revision of its start, so that one which was under way when the database went
	// or came back tells nothing about the time since.
	int Revision() const { return revision; }
	void ReportLost(int since, std::string_view reason);
	void ReportAnswer(int since);

private:
	std::mutex mutex;
	std::atomic<int> revision = 0; // odd during an outage
	std::set<std::string> reasons; // of this outage
};

}
