#pragma once

namespace Talvaro
{

// Makes the classes of this folder known to content files, and its save system the one of games that name none.
void RegisterSession();

}
