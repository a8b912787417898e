#pragma once

#include <memory>

#include "engine/net/transport/Transport.h"

namespace Talvaro
{

// Runs a transport on a thread of its own, so that the frame pays for no socket calls and a long one isn't taken for
// silence. What is sent or closed is handed over at Flush. Each round of Poll returns the events that had arrived when
// it began. After `maxStall` seconds without a Poll, the thread stops answering, so that the peers of a hung process
// time out.
std::unique_ptr<Transport> MakeThreadedTransport(std::unique_ptr<Transport> inner, double maxStall = 10.0);
}
