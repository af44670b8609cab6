#include "platform/backend/LoginManager.h"

COMPONENT(Brakkon2LoginManager)
