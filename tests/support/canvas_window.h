// A canvas in a window of its own, and what a person, or the window system, would see of it.

#pragma once

#include "canvas/canvas.h"

#include <string>

class CanvasWindow {
public:
    explicit CanvasWindow(int width = 200, int height = 200);
    ~CanvasWindow();

    void settle(); // runs whatever is pending, until all is painted

    // What has been asked to be painted again since the last call, as "x1,y1,x2,y2 x1,y1,x2,y2", and nothing else done.
    std::string repaints();

    // The colour of a canvas pixel that is in view, 0xRRGGBB, over white.
    guint32 colour(int cx, int cy);

    // The pointer, at canvas pixels.
    void motion(double cx, double cy, unsigned state = 0);
    void press(double cx, double cy, unsigned state = 0);
    void release(double cx, double cy, unsigned state = GDK_BUTTON1_MASK);

    OvCanvas *canvas;
    OvCanvasGroup *root;
    GtkWidget *window;

private:
    void send(GdkEventType type, double cx, double cy, unsigned state);
};

guint32 canvas_colour(OvCanvas *canvas, int cx, int cy); // the same of any canvas

// "x1,y1,x2,y2" of an item's box.
std::string box_of(const OvCanvasItem *item);
