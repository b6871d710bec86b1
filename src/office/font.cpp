/*
 * Keeps one shared, counted record for each font description, found by its contents or by its
 * index. A new record starts with the registry's reference and gets a second one for the caller;
 * when only the registry's is left, the watchers are told and the record is deleted. ov_font_init
 * must come before the other calls that use the registry. Fonts still held at ov_font_shutdown
 * outlive it and go with their last holder.
 */
#include "office/font.h"

#include <pango/pangofc-fontmap.h>

#include <algorithm>
#include <map>
#include <unordered_map>
#include <vector>

namespace
{
struct DescriptionHash {
    size_t operator()(const PangoFontDescription *desc) const { return pango_font_description_hash(desc); }
};
struct DescriptionEqual {
    bool operator()(const PangoFontDescription *a, const PangoFontDescription *b) const
    {
        return pango_font_description_equal(a, b);
    }
};

// The keys of by_desc are the descriptions owned by the fonts themselves, so an entry must be
// erased before its font is deleted.
struct FontRegistry {
    std::unordered_map<const PangoFontDescription *, OvFont *, DescriptionHash, DescriptionEqual> by_desc;
    std::vector<OvFont *> by_index; // null where a font has gone
    std::map<int, std::function<void(const OvFont *)>> watchers;
    OvFont *standard = nullptr;
};
} // namespace

static FontRegistry *registry;

void ov_font_init()
{
    registry = new FontRegistry;
    // `standard` is still null during this call, so nothing is merged into "Sans 8", and it gets
    // index 0 of the empty list.
    registry->standard = ov_font_new_by_name("Sans 8");
}

void ov_font_shutdown()
{
    // Goes first, while the registry and its watchers are still there to be told.
    ov_font_unref(registry->standard);
    if (!registry->watchers.empty())
        g_warning("Missing calls to ov_font_cache_unregister");
    for (OvFont *font : registry->by_index)
        if (font) {
            g_warn_if_fail(font->ref_count == 1);
            // A font held once has count 2 here and 1 afterwards; the holder's later unref brings
            // it to 0 and deletes it without a registry.
            --font->ref_count; // its holders keep it
        }
    delete registry;
    registry = nullptr;
}

OvFont *ov_font_new_by_desc(PangoFontDescription *desc)
{
    g_return_val_if_fail(desc != nullptr, nullptr);
    Owned<PangoFontDescription, pango_font_description_free> owned(desc);
    // Only unset fields are filled in, so "12" becomes "Sans 12". This has to precede the lookup,
    // or the two would get separate records.
    if (registry->standard) // files may name a font by its size alone
        pango_font_description_merge(desc, registry->standard->desc.get(), false);
    // The description passed in is freed by `owned` on this return.
    if (auto found = registry->by_desc.find(desc); found != registry->by_desc.end())
        return ov_font_ref(found->second);

    std::vector<OvFont *> &fonts = registry->by_index;
    const auto free_slot = std::find(fonts.rbegin(), fonts.rend(), nullptr);
    // The search runs from the back: with {A, null, C} the index is 2 - 1 = 1. Without a free slot
    // it is -1, and the font is appended.
    const int index = int(fonts.rend() - free_slot) - 1;
    auto *font = new OvFont{std::move(owned), 1, index >= 0 ? index : int(fonts.size())};
    if (index >= 0)
        fonts[index] = font;
    else
        fonts.push_back(font);
    registry->by_desc.emplace(desc, font);
    return ov_font_ref(font);
}

OvFont *ov_font_new_by_name(const char *name)
{
    g_return_val_if_fail(name != nullptr, nullptr);
    return ov_font_new_by_desc(pango_font_description_from_string(name));
}

OvFont *ov_font_new_by_index(int index)
{
    g_return_val_if_fail(index >= 0, nullptr);
    g_return_val_if_fail(size_t(index) < registry->by_index.size(), nullptr);
    return ov_font_ref(registry->by_index[index]);
}

OvFont *ov_font_ref(OvFont *font)
{
    g_return_val_if_fail(font != nullptr, nullptr);
    ++font->ref_count;
    return font;
}

void ov_font_unref(OvFont *font)
{
    g_return_if_fail(font != nullptr);
    // The threshold is 1 while the registry holds its reference, and 0 after shutdown.
    if (--font->ref_count > (registry ? 1 : 0))
        return;
    if (registry) {
        const auto watchers = registry->watchers; // one may unregister when it is called
        std::for_each(watchers.rbegin(), watchers.rend(), [&](const auto &watcher) { watcher.second(font); });
        registry->by_index[font->font_index] = nullptr;
        // The lookup reads the font's description, so it must come before the delete.
        registry->by_desc.erase(font->desc.get());
    }
    delete font;
}

std::string ov_font_as_str(const OvFont *font)
{
    g_return_val_if_fail(font != nullptr, "");
    // The result is copied into a std::string before the temporary frees Pango's text.
    return OwnedText(pango_font_description_to_string(font->desc.get())).get();
}

bool ov_font_eq(const OvFont *a, const OvFont *b)
{
    g_return_val_if_fail(a != nullptr && b != nullptr, false);
    return pango_font_description_equal(a->desc.get(), b->desc.get());
}

int ov_font_cache_register(std::function<void(const OvFont *)> watcher)
{
    auto &watchers = registry->watchers;
    // One above the highest number in use: after 1 and 3 comes 4. The map's order is thus that of
    // registration, which ov_font_unref walks backwards.
    const int number = watchers.empty() ? 1 : watchers.rbegin()->first + 1;
    watchers.emplace(number, std::move(watcher));
    return number;
}

void ov_font_cache_unregister(int watcher)
{
    registry->watchers.erase(watcher);
}

void ov_pango_fc_font_map_cache_clear(PangoFontMap *font_map)
{
    // Font maps of other kinds are left as they are.
    if (PANGO_IS_FC_FONT_MAP(font_map))
        pango_fc_font_map_cache_clear(PANGO_FC_FONT_MAP(font_map));
}
