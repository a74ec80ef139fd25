#pragma once

/// Destroys the managers whose data ends with the session. The next access creates them empty.
void clearSessionData();
/// Destroys the managers whose data survives a sign-out, such as shops and raffles. For the sign-in of another player.
void clearAccountData();
