#include "platform/machine/device.h"

Device& device() {
    static Device known;
    return known;
}
