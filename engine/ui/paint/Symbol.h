#pragma once

#include "engine/core/content/Content.h"
#include "engine/ui/paint/Painter.h"

namespace Talvaro
{

// A drawing in one colour, a file each in content/ui/symbols: {"class": "Symbol", "lineWidth": 2, "path": "4 12 9 17 20
// 6"}. See SymbolShape for the path. The name is the file's.
class Symbol : public Asset, public SymbolShape
{
public:
	static void Describe(ClassInfo<Symbol> &c);
};

}
