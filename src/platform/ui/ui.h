#pragma once

// The user interface: a tree of elements such as panels, texts, buttons and lists. It handles state, layout and input,
// and works without a window. The renderer draws the PaintList that `Root::paintAll` fills.
//
// Ownership: a parent owns its children. The root owns detached elements, which are those without a parent, until they
// are added to one or disposed. Scripts hold elements by `Ref`, which becomes null when the element is disposed.
#include "platform/ui/button.h"
#include "platform/ui/controller.h"
#include "platform/ui/loader.h"
#include "platform/ui/model.h"
#include "platform/ui/package.h"
#include "platform/ui/root.h"
#include "platform/ui/shape.h"
#include "platform/ui/tree.h"
#include "platform/ui/window.h"
