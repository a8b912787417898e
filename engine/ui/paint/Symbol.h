#pragma once

#include "engine/core/content/Content.h"
#include "engine/ui/paint/Painter.h"

namespace Talvaro
{

// A monochrome vector icon, named after its file in content/ui/symbols. See SymbolShape for the path syntax.
//   {"class": "Symbol", "lineWidth": 2, "path": "4 12 9 17 20 6"}
class Symbol : public Asset, public SymbolShape
{
public:
	static void Describe(ClassInfo<Symbol> &c);
};

}
