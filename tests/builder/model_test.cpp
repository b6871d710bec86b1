/*
 * Checks the in-memory model by itself, with records built by hand and no text or display
 * involved. The first tests cover how names are compared, the middle ones how references to
 * tables, fields and subtables follow a renaming or leave with a deleted record. Views are turned
 * into short strings so that a whole list can be compared at once. The last test ties plain
 * GObjects to a record and watches both directions in which such a tie can end.
 */
#include "builder/model.h"

#include "base/own.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

// The view lives on the heap, so the returned reference stays good when later calls make the list
// grow.
static misc_s &add_view(file_s &file, const char *subtable, const char *kind, bool main = false)
{
    misc_s &view = *file.misc.emplace_back(std::make_unique<misc_s>());
    view.subtable = subtable;
    view.view_as = kind;
    view.main = main;
    return view;
}

// A star marks a main view, and each bound view follows after ">". In a bound pair the value is
// the subtable and the key is the kind of view, so {"All", "list"} becomes " >All/list".
static std::string shown(const misc_s &view)
{
    std::string text = (view.main ? "*" : "") + view.subtable + "/" + view.view_as;
    for (const TextPair &bound : view.bind_to)
        text += " >" + bound.value + "/" + bound.key;
    return text;
}

static std::vector<std::string> shown(const file_s &file)
{
    std::vector<std::string> views;
    for (const auto &view : file.misc)
        views.push_back(shown(*view));
    return views;
}

TEST(Properties, AreFoundByTheirExactName)
{
    property_list properties;
    // A null value for a name that is not there adds an entry without a value.
    prop_set(properties, "FORMAT", nullptr);
    ASSERT_EQ(properties.size(), 1u);
    EXPECT_EQ(prop_get(properties, "FORMAT"), nullptr);
    // An empty value is not the same as none: the entry now gives "" and no longer null.
    prop_set(properties, "FORMAT", "");
    prop_set(properties, "format", "other");
    EXPECT_STREQ(prop_get(properties, "FORMAT"), "");
    // Null for a name that has a value takes the entry out. Only "format" is left, as the two
    // spellings are two properties.
    prop_set(properties, "FORMAT", nullptr);
    EXPECT_EQ(properties.size(), 1u);
}

TEST(Names, AreTheSameInAnyLetterCase)
{
    Records<table> tables;
    tables.emplace_back(std::make_unique<table>())->name = "Bücher";
    EXPECT_FALSE(name_is_free(tables, "BÜCHER"));
    EXPECT_TRUE(name_is_free(tables, "Bucher"));
    // The byte FC is ü in Latin-1 and is not valid UTF-8. The literals are split after it because
    // the c of "cher" would otherwise be read as another hex digit.
    EXPECT_TRUE(same_name("B\xfc"
                          "cher",
                          "b\xfc"
                          "CHER"))
        << "old files are not UTF-8";
}

TEST(References, FollowARenamedRecord)
{
    file_s file;
    for (const char *shown_table : {"T", "t", "Other"}) {
        // The word struct is needed further down in this statement, as the variable has the same
        // name as its type and hides it.
        subtable &subtable = *file.subtables.emplace_back(std::make_unique<struct subtable>());
        subtable.table = shown_table;
        subfield &subfield = *subtable.subfields.emplace_back(std::make_unique<struct subfield>());
        // Name and alias start out equal, to show that renaming a field leaves the alias alone.
        subfield.name = subfield.alias = "Title";
    }
    file.tlocs.emplace_back(std::make_unique<tlocation>())->table = "T";
    add_view(file, "All", "list").bind_to = {{"All", "form"}, {"Two", "form"}};

    // The field goes first, while the subtables still refer to "T"; after the next call they say
    // "Books" and would not be found.
    rename_field_refs(file, "T", "Title", "Name");
    rename_table_refs(file, "T", "Books");
    rename_subtable_refs(file, "All", "Every");
    // Changes the kind of every binding to this subtable, so Every/form becomes Every/list.
    // Two/form belongs to another subtable and stays.
    rebind_view(file, "Every", "list");

    std::vector<std::string> fields;
    for (const auto &subtable : file.subtables)
        fields.push_back(subtable->table + "." + subtable->subfields[0]->name + ":" + subtable->subfields[0]->alias);
    EXPECT_THAT(fields, testing::ElementsAre("Books.Name:Title", "Books.Name:Title", "Other.Title:Title"));
    EXPECT_EQ(file.tlocs[0]->table, "Books");
    EXPECT_THAT(shown(file), testing::ElementsAre("Every/list >Every/list >Two/form"));
}

TEST(References, LeaveWithTheirRecord)
{
    file_s file;
    add_view(file, "All", "list", true);
    add_view(file, "Two", "list").bind_to = {{"All", "list"}, {"Two", "form"}, {"Two", "list"}};
    add_view(file, "All", "form");

    // Subtable and kind both have to match: Two/form goes and Two/list stays.
    unbind_view(file, "Two", "form");
    EXPECT_EQ(shown(*file.misc[1]), "Two/list >All/list >Two/list");
    forget_subtable(file, "All");
    // Both views of All are gone, and so is the binding to it. The star has moved to Two, which
    // was not a main view before.
    EXPECT_THAT(shown(file), testing::ElementsAre("*Two/list >Two/list"));
}

TEST(RecordWindow, ClosesWithItsRecordAndIsForgottenWhenClosedFirst)
{
    int closed = 0;
    // Plain objects stand in for windows, so no display is needed. The returned Ref keeps the
    // object alive, and the weak reference fires when it is disposed of; the count therefore shows
    // a real closing and not just a dropped reference.
    const auto open_window = [&](RecordWindow &link) {
        auto *window = static_cast<GObject *>(g_object_new(G_TYPE_OBJECT, nullptr));
        g_object_weak_ref(
            window, [](void *count, GObject *) { ++*static_cast<int *>(count); }, &closed);
        link.set(window);
        return Ref(window);
    };
    auto record = std::make_unique<table>();
    const auto first = open_window(record->window);
    // Closes the window from its own side. The link has to notice and become null, or it would
    // later touch an object that is gone.
    g_object_run_dispose(first.get());
    EXPECT_EQ(record->window.get(), nullptr);
    const auto second = open_window(record->window);
    const auto dialog = open_window(record->dialog);
    record.reset();
    // One was closed by hand and two, the window and the dialog, went with the record.
    EXPECT_EQ(closed, 3);
}
