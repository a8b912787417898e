#pragma once

namespace Talvaro
{

class Application;

// Looks for mistakes in the game data that a single file can't show, and adds them to the content's problems: what had
// to be mended while loading, two things with one data id, settings without which the game plays badly, items that cost
// themselves.
void CheckGameData(Application &app);

}
