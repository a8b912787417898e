#pragma once

namespace Talvaro
{

// Registers the session classes, so that content files can name them, and the default save system.
void RegisterSession();

}
