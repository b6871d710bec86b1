#include "core/sheet/solver_param.h"

SolverParameters *solver_param_new()
{
    return new SolverParameters;
}

void solver_param_destroy(SolverParameters *params)
{
    delete params;
}
