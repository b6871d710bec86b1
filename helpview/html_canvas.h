// What litehtml needs of its surroundings: fonts, pictures, and drawing with cairo and Pango.

#pragma once

#include "base/own.h"
#include "helpview/picture.h"

#include <gtk/gtk.h>
#include <litehtml/litehtml.h>

#include <map>
#include <set>
#include <string>

class HtmlCanvas final : public litehtml::document_container {
public:
    // With fonts like those of the widget, but its own: a page may be made in another thread.
    HtmlCanvas(GtkWidget *widget, const std::string &page);

    const std::string page;  // the file whose pictures and style sheets are asked for
    litehtml::position view; // the part of the page that is seen
    std::string clicked;     // the address of the link that was clicked last
    std::string cursor;      // the pointer that the page wants, by its CSS name

    litehtml::uint_ptr create_font(const char *face, int size, int weight, litehtml::font_style style,
                                   unsigned decoration, litehtml::font_metrics *metrics) override;
    void delete_font(litehtml::uint_ptr font) override;
    int text_width(const char *text, litehtml::uint_ptr font) override;
    void draw_text(litehtml::uint_ptr cr, const char *text, litehtml::uint_ptr font, litehtml::web_color color,
                   const litehtml::position &place) override;
    int pt_to_px(int points) const override;
    int get_default_font_size() const override { return letters; }
    const char *get_default_font_name() const override;
    void draw_list_marker(litehtml::uint_ptr cr, const litehtml::list_marker &marker) override;
    void load_image(const char *, const char *, bool) override {}
    void get_image_size(const char *url, const char *base, litehtml::size &size) override;
    void draw_background(litehtml::uint_ptr cr, const litehtml::background_paint &background) override;
    void draw_borders(litehtml::uint_ptr cr, const litehtml::borders &borders, const litehtml::position &place,
                      bool root) override;
    void set_caption(const char *) override {}
    void set_base_url(const char *) override {}
    void link(const std::shared_ptr<litehtml::document> &, const litehtml::element::ptr &) override {}
    void on_anchor_click(const char *url, const litehtml::element::ptr &) override { clicked = url; }
    void set_cursor(const char *name) override { cursor = name; }
    void transform_text(std::string &text, litehtml::text_transform transform) override;
    void import_css(std::string &text, const std::string &url, std::string &base) override;
    void set_clip(const litehtml::position &place, const litehtml::border_radiuses &radius, bool, bool) override;
    void del_clip() override;
    void get_client_rect(litehtml::position &client) const override { client = view; }
    std::shared_ptr<litehtml::element> create_element(const char *, const litehtml::string_map &,
                                                      const std::shared_ptr<litehtml::document> &) override
    {
        return nullptr;
    }
    void get_media_features(litehtml::media_features &media) const override;
    void get_language(std::string &language, std::string &culture) const override;

    // Everything between these two is drawn into `cr`.
    void begin(cairo_t *target) { cr = target; }
    void end() { cr = nullptr; }

private:
    Picture &picture(const std::string &url);

    Ref<PangoContext> context;
    int letters; // the height of the page's usual ones, in pixels
    cairo_t *cr = nullptr;
    std::map<std::string, Picture> pictures; // by their addresses
    std::set<std::string> sheets;            // each is read once for a page: they may import each other in a circle
};
