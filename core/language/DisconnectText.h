#pragma once

#include <string>

namespace Talvaro
{

struct DisconnectInfo;

// The localized reason for a lost connection. A server that kicks a client may send a text key as the extra data.
std::string GetDisconnectText(const DisconnectInfo &info);

}
