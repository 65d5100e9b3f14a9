#pragma once

namespace Varnu {

// Deletes the copies that earlier runs have made of attached, pasted and opened files, unless something
// stored refers to one, or a person has written into it. For the start, before any window can change a text.
// UI thread; the work is done in the background.
void DropUnneededCopies();

} // namespace Varnu
