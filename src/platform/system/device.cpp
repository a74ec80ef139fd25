#include "platform/system/device.h"

Device& device() {
    static Device instance;
    return instance;
}
