#pragma once
#include "config/config_table.h"

// How the text of a cell becomes a value, whatever the machine's language. A text that is no such value throws a
// FormatError that ends the sentence `"12a" ...`.

void parseCell(std::string_view cell, column::Int& into);    ///< empty is 0; blanks around it do not matter
void parseCell(std::string_view cell, column::Long& into);   ///< the same
void parseCell(std::string_view cell, column::Float& into);  ///< "1,000.5" and "2e3" too, but neither "inf" nor "nan"
void parseCell(std::string_view cell, column::Bool& into);   ///< true for "1" alone
void parseCell(std::string_view cell, column::Text& into);   ///< as it stands
void parseCell(std::string_view cell, column::Ints& into);   ///< JSON; halves go to the even neighbour
void parseCell(std::string_view cell, column::Floats& into);
void parseCell(std::string_view cell, column::Objects& into);
