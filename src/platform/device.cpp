/*
 * Hands every caller the same Device, built on the first call.
 */
#include "platform/device.h"

Device& device() {
    static Device known;
    return known;
}
