#pragma once

namespace Talvaro
{

class Application;

// Adds to the content's problems what would spoil a conversation or the economy: dialogs and quests without their data,
// answers that lead nowhere, missing translations, and shops or quests that pay without end.
void CheckNpcs(Application &app);

}
