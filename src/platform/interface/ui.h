#pragma once

/// The tree of everything flat: panels, texts, buttons, lists. It keeps state, lays it out and finds what was touched,
/// with a window or without one; what is to be seen leaves it as a PaintList.
///
/// A parent owns its children. What has no parent yet, or lost it, belongs to the root's spare list until it is added
/// again or disposed of; scripts hold all of it by handle.
#include "platform/interface/button.h"
#include "platform/interface/controller.h"
#include "platform/interface/element.h"
#include "platform/interface/list.h"
#include "platform/interface/model.h"
#include "platform/interface/package.h"
#include "platform/interface/root.h"
#include "platform/interface/shape.h"
#include "platform/interface/text.h"
#include "platform/interface/window.h"
