#pragma once

#include <atomic>
#include <string_view>

namespace Talvaro::MMO
{

// Writes one line when the database stops answering and one when it answers again, however many jobs fail meanwhile.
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
	std::atomic<int> revision = 0; // odd during an outage
};

}
