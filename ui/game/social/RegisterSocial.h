#pragma once

namespace Talvaro
{

// Registers the party, guild and friend windows so that content files can name them.
void RegisterSocialUi();

}
