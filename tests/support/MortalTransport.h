#pragma once

#include <functional>
#include <memory>

#include "engine/net/transport/Transport.h"

namespace Talvaro
{

// Wraps an in-process transport so that it can die as that of a killed process does. Once `*isKilled` is set nothing
// more is sent, and its links end without a goodbye: a remote client notices after `silenceTimeout` seconds, a remote
// server after twice that, as over UDP. Both ends must be wrapped, and must never send an empty packet.
std::unique_ptr<Transport> MakeMortalTransport(std::unique_ptr<Transport> inner, std::shared_ptr<const bool> isKilled,
											   double silenceTimeout, std::function<double()> now);

}
