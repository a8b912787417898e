#include <thread>

#include <gtest/gtest.h>

#include "tests/support/TestPeer.h"

using namespace Talvaro;
using namespace std::chrono_literals;

// A server that was busy must not send its players several updates at once.
TEST(Application, NoBurstOfFramesFollowsALateOne)
{
	TestPeer peer;
	peer->targetFrameRate = 100;
	std::vector<std::chrono::steady_clock::time_point> ends;
	peer->AddFrameCallback(FramePhase::End,
						   [&]
						   {
							   if (ends.empty())
								   std::this_thread::sleep_for(100ms);
							   ends.push_back(std::chrono::steady_clock::now());
							   if (ends.size() == 6)
								   peer->Quit();
						   });
	peer->Run();
	EXPECT_GE(ends.back() - ends.front(), 40ms); // the second one is due at once
}
