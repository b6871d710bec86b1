// How something ended that may be refused. Whoever refuses has told the person why, unless its header says otherwise.

#pragma once

enum class [[nodiscard]] Outcome{DONE, REFUSED};

inline bool refused(Outcome outcome)
{
    return outcome == Outcome::REFUSED;
}

// For what asks somebody who answers yes or no.
inline Outcome done_if(bool done)
{
    return done ? Outcome::DONE : Outcome::REFUSED;
}
