// Finds a root of a function of one real variable: an x for which it gives 0.
//
// A search keeps the nearest points on either side of zero that it has seen. Once both are known, the bracketing search
// finishes; until then Newton's method and random points look for them. Each search answers SEEK_OK as soon as it has a
// root, in `root`.

#pragma once

#include <functional>

enum SeekStatus { SEEK_OK, SEEK_ERROR };

// SEEK_ERROR where there is no value.
using SeekFunction = std::function<SeekStatus(double x, double *y)>;

struct SeekData {
    double xmin = -1e10, xmax = 1e10; // only points in here are looked at
    double precision = 1e-10;         // relative width at which a search stops
    bool havexpos = false, havexneg = false;
    double xpos = 0, ypos = 0; // a point above zero
    double xneg = 0, yneg = 0; // a point below
    double root = 0;
};

SeekStatus goal_seek_point(const SeekFunction &f, SeekData *data, double x);
// The derivative is estimated when there is none.
SeekStatus goal_seek_newton(const SeekFunction &f, const SeekFunction &derivative, SeekData *data, double x0);
// Poles and jumps aren't taken for roots.
SeekStatus goal_seek_bisection(const SeekFunction &f, SeekData *data);
SeekStatus goal_seek_trawl_uniformly(const SeekFunction &f, SeekData *data, double low, double high, int points);
SeekStatus goal_seek_trawl_normally(const SeekFunction &f, SeekData *data, double mu, double sigma, int points);

// All of them, in the order that finds most. `start`: where to begin; NaN: in the middle.
SeekStatus goal_seek(const SeekFunction &f, SeekData *data, double start);
