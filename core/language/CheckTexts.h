#pragma once

namespace Talvaro
{

class Application;

// Adds to the content's problems: a literal text in a window file, a key that is used but not defined, a key or a title
// that lacks one of the languages, and a translation whose placeholders differ from the English ones.
// Does nothing if no template has a LanguageManager.
void CheckTexts(Application &app);

}
