#include "platform/system/device.h"

Device& device() {
    static Device known;
    return known;
}
