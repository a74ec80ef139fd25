#pragma once

/// The tree of everything flat: panels, texts, buttons, lists. It keeps state, lays it out and finds what was touched,
/// with a window or without one; what is to be seen leaves it as a PaintList.
///
/// A parent owns its children. What has no parent yet, or lost it, belongs to the root's spare list until it is added
/// again or disposed of; scripts hold all of it by handle.
#include "platform/ui/button.h"
#include "platform/ui/controller.h"
#include "platform/ui/element.h"
#include "platform/ui/list.h"
#include "platform/ui/model.h"
#include "platform/ui/package.h"
#include "platform/ui/root.h"
#include "platform/ui/shape.h"
#include "platform/ui/text.h"
#include "platform/ui/window.h"
