/*
 * Pins down the text format of description files by reading text into a file_s, writing it back
 * and comparing the two. Most checks go through parsed(), which also leaves the reader's messages
 * in a string that all tests share, so a test has to look at them before it parses again. The
 * fixture further down carries the same model through real files, where links, modes and failures
 * matter. The last test feeds changed inputs through the same pair of functions and asks only that
 * a second round alters nothing.
 */
#include "builder/desc_file.h"

#include "base/own.h"
#include "support/fuzz.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <sys/stat.h>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

// Holds the messages of the latest parse alone, because parsed() empties it first. The calls of
// read_desc() further down pass it on without emptying it.
static std::string reports;

// Gives each call a model of its own, so two parses can be compared without sharing records. The
// text is copied into a std::string for the reader, so a literal or a temporary will do as input.
static std::unique_ptr<file_s> parsed(std::string_view text)
{
    auto file = std::make_unique<file_s>();
    reports.clear();
    read_desc_text(std::string(text), *file, reports);
    return file;
}

// One of everything, as the writer puts it.
static const char whole_file[] = "Begin tables\n"
                                 "\tBooks:b\n"
                                 "\t\tTitle:String\n"
                                 "\t\t\ti18n_fr=Titre\n"
                                 "\t\t\tdescription_fr=Le titre\n"
                                 "\t\t\tdescription=Its name\n"
                                 "\t\t\tdefault=\n"
                                 "\t\t\tformat=%s = %s\n"
                                 "\t\tCover:Multimedia\n"
                                 "\t\t\ttype=image\n"
                                 "\t\tYear:Integer\n\t\tPrice:Decimal\n\t\tLent:Boolean\n\t\tWeight:Real\n"
                                 "\t\tBought:Date\n\t\tNotes:Strings\n\t\tText:File\n"
                                 "\tCDs\n"
                                 "End\n"
                                 "\nBegin subtables\n"
                                 "\tAll books:Books\n"
                                 "\t\ti18n_de=Alle\n"
                                 "\t\tdescription=Every one\n"
                                 "\t\tviewable as list,form.\n"
                                 "\t\twith only the following fields\n"
                                 "\t\t\tTitle:Name\n"
                                 "\t\t\t\ti18n_de=Titel\n"
                                 "\t\t\t\tdescription_de=Der Titel\n"
                                 "\t\t\tYear:\n"
                                 "\tDiscs:CDs\n"
                                 "\t\tviewable as list.\n"
                                 "End\n"
                                 "\nBegin actions\n"
                                 "\trun a\r\n\t\n\t\tEnd\n"
                                 "End\n"
                                 "\nBegin plugins_options\n"
                                 "\tcolour=red\n"
                                 "End\n"
                                 "\nBegin locations\n"
                                 "\tBooks\n"
                                 "\t\t~/.dabri/books\n"
                                 "\t\t\tformat=csv\n"
                                 "\t\t\treread=5 min\n"
                                 "\t\t\tread-only=yes\n"
                                 "\t\t/mnt/books\n"
                                 "\tothers\n"
                                 "End\n"
                                 "\nBegin misc\n"
                                 "\tMain window\n"
                                 "\t\tlist:All books\n"
                                 "\t\t\tvisible = yes\n"
                                 "\t\t\tbind to\n"
                                 "\t\t\t\tform:All books\n"
                                 "\tOther windows\n"
                                 "\t\tform:All books\n"
                                 "\t\t\tvisible = no\n"
                                 "\t\tlist:Discs\n"
                                 "\t\t\tvisible = yes\n"
                                 "End\n";

// The text already has the order and the spelling that the writer uses, so it has to come back
// byte for byte. Even the single carriage return in the actions and the empty default= are kept.
TEST(DescFile, ComesBackAsItWasWritten)
{
    const auto file = parsed(whole_file);
    EXPECT_EQ(write_desc(*file), whole_file);
    EXPECT_EQ(reports, "");
    // Reading fills the model through the same records that editing changes, yet it must not count
    // as a change.
    EXPECT_FALSE(file->changed);
    // Tables and subtables are written even when they are empty; the other sections appear only
    // when they hold something.
    EXPECT_EQ(write_desc(file_s()), "Begin tables\nEnd\n\nBegin subtables\nEnd\n");
}

// Section names, option names and field types count in any letter case, and blanks around names
// are dropped.
TEST(DescFile, ReadsTablesWrittenByHand)
{
    const auto file = parsed("Begin TABLES\n\t Books : b \n\t\tTitle:String\n\t\t\tDESCRIPTION_fr=Titre\n"
                             "\t\t\tdescription=Name\n\t\t\tcolour=red\n\t\towner:Record Persons\n\t\tx:Record\n"
                             "\t\ty:Records\n\t\t\t\tdeep\n\tCDs\n\t\t\tformat=%d\n\t\tn:integer\n\tEmpty:\nEnd\n");
    EXPECT_EQ(reports, "Line 06, Unkown field option: colour,\n"
                       "Line 07, Record(s) field type not supported: owner,\n"
                       "Line 09, Record(s) field type not supported: y,\n"
                       "Line 10, Unkown indentation depth: deep,\n");
    ASSERT_EQ(file->tables.size(), 3u);
    EXPECT_EQ(file->tables[0]->name, "Books");
    EXPECT_EQ(file->tables[0]->alias, "b");
    // A name without a colon has no alias at all, while "Empty:" has an alias that is empty. The
    // two must stay apart, or the colon would be lost or invented when the file is written.
    EXPECT_EQ(file->tables[1]->alias, std::nullopt);
    EXPECT_EQ(file->tables[2]->alias, "");
    // The format=%d stands under CDs before CDs has a field, so it goes to the last field read,
    // which is y, the fourth field of Books. That the index 3 exists also shows that fields of an
    // unsupported type are kept.
    EXPECT_STREQ(prop_get(file->tables[0]->fields[3]->properties, "FORMAT"), "%d") << "the last field above";
    EXPECT_EQ(file->tables[1]->fields[0]->type, FIELD_INTEGER);
}

TEST(DescFile, ReadsSectionsWrittenByHand)
{
    const std::string tables = "Begin tables\n\tCDs\n\t\tn:Integer\n\t\tt:String\nEnd\n";
    struct {
        // The first member names the case, the second is the input after the tables, the third is
        // the end of what the writer gives, and the last is the full text of the messages. Among
        // the locations, read-only=yes stands under "others" before any path there, so it goes to
        // the last path above it, /a/b. Of the three reread values only "5 min" is written back; 0
        // and x leave no line.
        const char *what, *text, *written, *reported;
        // clang-format off
    } const cases[] = {
        {"a list of view kinds without its dot", "Begin subtables\n\tA:CDs\n\t\tviewable as list, form\nEnd\n",
         "\tA:CDs\n\t\tviewable as list,for.\nEnd\n", ""},
        {"two lists of view kinds", "Begin subtables\n\tA\n\t\tviewable as list.\n\t\tVIEWABLE AS form.\nEnd\n",
         "\tA:\n\t\tviewable as list,form.\nEnd\n", ""},
        {"an empty list of view kinds", "Begin subtables\n\tA:CDs\n\t\tviewable as\nEnd\n",
         "\tA:CDs\n\t\tviewable as .\nEnd\n", ""},
        {"a field list that a new subtable takes over",
         "Begin subtables\n\tTwo:CDs\n\t\twith only the following fields\n\tThree:CDs\n\t\t\tn:count\nEnd\n",
         "\tTwo:CDs\n\t\tviewable as list.\n\tThree:CDs\n\t\tviewable as list.\n"
         "\t\twith only the following fields\n\t\t\tn:count\nEnd\n", ""},
        {"a field list that another option closes",
         "Begin subtables\n\tA:CDs\n\t\twith only the following fields\n\t\t\tn:x\n\t\tdescription=d\n\t\t\tt:y\nEnd\n",
         "\tA:CDs\n\t\tdescription=d\n\t\tviewable as list.\n\t\twith only the following fields\n\t\t\tn:x\nEnd\n", ""},
        {"every field, with an option after it that has no field",
         "Begin subtables\n\tA:cds\n\t\twith every fields.\n\t\twith only the following fields\n\t\t\t\ti18n_de=x\n"
         "\tB:none\n\t\twith every fields.\nEnd\n",
         "\tA:cds\n\t\tviewable as list.\n\t\twith every fields.\n"
         "\tB:none\n\t\tviewable as list.\n\t\twith every fields.\nEnd\n", ""},
        {"every field, and one of them again",
         "Begin subtables\n\tA:cds\n\t\twith every fields.\n\t\twith only the following fields\n\t\t\tn:again\nEnd\n",
         "\tA:cds\n\t\tviewable as list.\n\t\twith only the following fields\n\t\t\tn:n\n\t\t\tt:t\n\t\t\tn:again\nEnd\n",
         ""},
        {"options that nobody knows", "Begin subtables\n\tA:CDs\n\t\tsorted by n\n\t\t\t\t\tdeep\nEnd\n",
         "\tA:CDs\n\t\tviewable as list.\n\t\tsorted by n\n\t\t\t\t\tdeep\nEnd\n",
         "Line 08, Unkown subfield option: sorted by n,\nLine 09, Unkown indentation depth: deep,\n"},
        {"options of locations",
         "Begin locations\n\t\t\tformat=early\n\tBooks\n\t\t/a/b\n\t\t\tformat=DABRI\n\tothers\n\t\t\tread-only=yes\n"
         "\t\t/c\n\t\t\treread=5 min\n\t\t/d\n\t\t\treread=0\n\t\t/e\n\t\t\treread=x\n\t\t\tread-only=no\n"
         "\t\t\tspeed=1\n\t\t\t\tdeep\nEnd\n",
         "Begin locations\n\tBooks\n\t\t/a/b\n\t\t\tread-only=yes\n\tothers\n\t\t/c\n\t\t\treread=5 min\n\t\t/d\n"
         "\t\t/e\n\t\t\tspeed=1\n\t\t\t\tdeep\nEnd\n",
         "Line 20, Unkown option for locations: speed,\nLine 21, Unkown indentation depth for locations: deep,\n"},
        {"view windows", "Begin misc\n\t\tform:early\n\tmain WINDOW\n\t\tlist:A\n\t\t\tvisible\n\t\t\t\tform:early\n"
         "\t\tlist:B\n\t\t\tbind to\n\t\t\tVisible=No\n\t\t\t\tform:A\nEnd\n\t\tform:late\n",
         "Begin misc\n\tMain window\n\t\tlist:A\n\t\t\tvisible = yes\n\tMain window\n\t\tlist:B\n\t\t\tvisible = no\n"
         "\t\t\tbind to\n\t\t\t\tform:A\nEnd\n", ""},
        {"a group of view windows among the actions",
         "Begin actions\n\tMain window\n\t\tlist:A\n\t\t\tvisible=no\nEnd\n",
         "End\n\nBegin actions\n\tMain window\n\t\tlist:A\n\t\t\tvisible=no\nEnd\n", ""},
        {"a section that is there twice", "Begin actions\n\ta\nlost\nEnd\nBegin ACTIONS\n\tb",
         "Begin actions\n\ta\n\tb\nEnd\n", ""},
    };
    // clang-format on
    for (const auto &c : cases) {
        // Adds the name of the case to each failure in this round, as the lines below are the same
        // for all of them.
        SCOPED_TRACE(c.what);
        // Parsing happens here and fills the messages that are compared two lines further down.
        const std::string written = write_desc(*parsed(tables + c.text));
        // Looks only at the end, so a case need not repeat the tables. It still shows sections
        // that should not be there: view windows among the actions would add a misc section after
        // the actions if they were taken for real ones.
        EXPECT_THAT(written, testing::EndsWith(c.written));
        EXPECT_EQ(reports, c.reported);
    }
    // A blank after the section's name makes it another section, so the line below it is not read
    // as a table.
    EXPECT_TRUE(parsed("Begin tables \n\tA\nEnd\n")->tables.empty());
}

// Options, field types and whole sections that the reader has no use for are carried along and
// written where they stood.
TEST(DescFile, KeepsWhatOnlyTheDatabaseProgramKnows)
{
    const char text[] = "# The library of the school\n\nBegin tables\n\tBooks\n\t\tAuthor:Record Persons\n"
                        "\t\tPrice:Money\n\t\t\tdefault=5\n\t\t\tcurrency=EUR\n\t\tPages:Integer\nEnd\n"
                        "\nBegin sort orders\n\tBooks by Author\n\nEnd\n\nBegin subtables\n\tA:Books\n"
                        "\t\tviewable as list.\n\t\tsorted by\n\t\t\tAuthor\n\t\twith only the following fields\n"
                        "\t\t\tAuthor:By\n\t\t\t\twidth=20\nEnd\n\n# the server of the school\nBegin locations\n"
                        "\tBooks\n\t\t/srv/books\n\t\t\tencoding=latin1\nEnd\n\nBegin misc\n\tMain window\n\t\tlist:A\n"
                        "\t\t\tvisible = yes\n\t\t\tposition = 10,20\nEnd\n";
    const auto file = parsed(text);
    // Unknown lines stand here at several depths: Money as a type, currency under a field, width
    // under a subfield, position under a view. Losing or moving one of them breaks the comparison.
    EXPECT_EQ(write_desc(*file), text);
    // The file says "Persons" and the call says "persons", so the reference is found in any letter
    // case. It sits inside the type of a field, after the word Record.
    rename_table_refs(*file, "persons", "People");
    EXPECT_THAT(write_desc(*file), HasSubstr("Author:Record People\n"));

    // Remarks stand before the section that they were written for, and lines of blanks are no records.
    EXPECT_EQ(write_desc(*parsed("Begin subtables\n# all of them\nEnd\nBegin tables\n\tA\n\t \n\t\t\nEnd\n# the end")),
              "Begin tables\n\tA\nEnd\n# all of them\nBegin subtables\nEnd\n# the end\n");
}

// Remarks belong to the place where they stand, at the depth they were written with, and do not
// become records.
TEST(DescFile, CommentsStayWhereTheyAre)
{
    const std::string text =
        "Begin tables\n# lent to others\n\tBooks\n\t\t# as on the cover: in "
        "short\n\t\tTitle:String\n\t\t#pages:Integer\n"
        "\t# old ones\n\tMaps\n\t\tScale:Integer\n# that is all\nEnd\n\nBegin subtables\n\t# for the hall\n\tA:Maps\n"
        "\t\tviewable as list.\n\t\twith only the following fields\n\t\t\t# to one\n\t\t\tScale:1\nEnd\n";
    const auto file = parsed(text);
    EXPECT_EQ(write_desc(*file), text);
    EXPECT_EQ(file->tables.size(), 2u);
    // Three lines stand at the depth of fields under Books, and two of them count as fields.
    EXPECT_EQ(file->tables[0]->fields.size(), 2u);
    // Taking a table out takes the remark above it along: "# lent to others" leaves with Books,
    // while "# old ones" stays in front of Maps.
    take_record(file->tables, file->tables[0].get());
    EXPECT_THAT(write_desc(*file), testing::StartsWith("Begin tables\n\t# old ones\n\tMaps\n"));
}

TEST(DescFile, NamesMayBeginAsCommentsDo)
{
    const auto file = parsed("Begin tables\n\tBooks\nEnd\nBegin locations\n\tBooks\n\t\t/srv/books\nEnd\n");
    // This changes the places that refer to the table; the name of the table itself is set in the
    // next step. Both are needed, or the location would point to a table that is not there.
    rename_table_refs(*file, "Books", "#1 hits");
    file->tables[0]->name = "#1 hits";
    // Goes through the text once more, as it is the written form in which "#1 hits" could be taken
    // for a remark and vanish.
    const auto again = parsed(write_desc(*file));
    ASSERT_EQ(again->tables.size(), 1u);
    EXPECT_EQ(again->tables[0]->name, "#1 hits");
    ASSERT_EQ(again->tlocs.size(), 1u);
    EXPECT_EQ(again->tlocs[0]->table, "#1 hits");
}

// A subtable that shows every field stores no list of them. Looking at one field has to give a
// record that can be edited without turning the short form into a list.
TEST(DescFile, LookingAtOneOfEveryFieldChangesNothing)
{
    const auto file = parsed("Begin tables\n\tBooks\n\t\tTitle:String\n\t\tYear:Date\nEnd\nBegin subtables\n\tA:books\n"
                             "\t\twith every fields.\nEnd\n");
    const std::string before = write_desc(*file);
    // Gives a reference to a record that has no changes yet, so the text stays at "with every
    // fields."
    subfield &year = look_at_field(*file->subtables[0], "Year");
    EXPECT_EQ(write_desc(*file), before);
    // A changed alias can no longer be said in the short form, so the writer now spells out the
    // whole list: Title:Title, then Year:of.
    year.alias = "of";
    EXPECT_THAT(write_desc(*file), testing::EndsWith("following fields\n\t\t\tTitle:Title\n\t\t\tYear:of\nEnd\n"));
    // Turning the short form into a list must keep the record that was handed out before; the
    // addresses are compared because a copy with the same text would leave the earlier reference
    // behind.
    list_every_field(*file, *file->subtables[0]);
    EXPECT_EQ(file->subtables[0]->subfields[1].get(), &year);
}

TEST(DescFile, ReadsLinesThatEndWithACarriageReturn)
{
    const auto file = parsed(whole_file);
    // The actions of the sample hold a carriage return of their own. They are replaced, so that
    // the ones added below are the only ones in the text.
    file->actions = "\trun a\n\t\n\t\tEnd\n";
    const std::string plain = write_desc(*file);
    // The three bytes of a UTF-8 byte order mark, which some editors put in front of a text. It
    // must not become part of the first section's name.
    std::string text = "\xEF\xBB\xBF";
    for (const char c : plain)
        text += c == '\n' ? std::string("\r\n") : std::string(1, c);
    // When all lines end with a carriage return, none of them comes back, and neither does the
    // mark. In the first test a single one among plain lines was kept.
    EXPECT_EQ(write_desc(*parsed(text)), plain);
    EXPECT_EQ(reports, "");
}

// Names and free text can look like section ends or headings. The writer has to set them apart so
// that reading gives the same records again.
TEST(DescFile, KeepsApartWhatLooksLikeItsStructure)
{
    const auto file = parsed("Begin tables\n\t Main window\n\t\tTitle:String\n\t\tYear:Integer\nEnd\n"
                             "Begin subtables\n\tA:Main window\nEnd\n"
                             "Begin locations\n\t Other windows\n\t\t/path\nEnd\n");
    // The text is as a person types it, with lines that have no tab in front. An End in the first
    // column would close the section, and "main window" with a list below it would be read as a
    // view window.
    file->actions = "run a\n\tEnd\n\nEnd\nmain window\n\tlist:x\nother windows\r\n\t\tlist:x\nlast";
    // A tab in front of the path would put it one level deeper, where options stand.
    file->tlocs[0]->locations[0]->path = "\t/pasted";
    const auto again = parsed(write_desc(*file));
    // Had one of the headings in the actions been taken for a real one, there would be a view
    // window here.
    EXPECT_TRUE(again->misc.empty());
    EXPECT_EQ(again->tables[0]->name, "Main window");
    // Each line without a tab has got one, an empty line has become a lone tab, and the two
    // headings have a blank at their end that makes them differ from real ones. Lines that had a
    // tab stay as they were.
    EXPECT_EQ(again->actions, "\trun a\n\tEnd\n\t\n\tEnd\n\tmain window \n\tlist:x\n\tother windows\r \n\t\tlist:x\n"
                              "\tlast\n");
    ASSERT_EQ(again->tlocs.size(), 1u);
    EXPECT_EQ(again->tlocs[0]->locations[0]->path, "/pasted");
}

namespace
{
// Each test gets a new folder and a freshly parsed model, so what one test saves cannot meet
// another.
class SavedDescription : public testing::Test {
protected:
    // Without a template GLib picks the name itself, inside the system's folder for temporary
    // files. The text that it returns belongs to the caller, and OwnedText frees it after the path
    // has copied it.
    std::filesystem::path folder = OwnedText(g_dir_make_tmp(nullptr, nullptr)).get();
    std::unique_ptr<file_s> file = parsed(whole_file);

    ~SavedDescription() { std::filesystem::remove_all(folder); }

    // A file that cannot be opened gives an empty text, so a comparison with the sample fails
    // instead of crashing.
    static std::string contents(const std::filesystem::path &path)
    {
        std::ifstream stream(path);
        return std::string(std::istreambuf_iterator<char>(stream), {});
    }
};
} // namespace

TEST_F(SavedDescription, KeepsLongTexts)
{
    // The line is 1203 characters long before its option name is counted, and it ends in End. A
    // reader that took long lines in pieces could mistake the last piece for the end of the
    // section.
    const std::string text = std::string(1200, 'x') + "End";
    prop_set(file->tables[0]->fields[0]->properties, "DEFAULT", text.c_str());
    ASSERT_TRUE(save_desc((folder / "a.books").c_str(), *file));
    file_s again;
    ASSERT_EQ(read_desc((folder / "a.books").c_str(), again, reports), DESC_READ);
    EXPECT_EQ(prop_get(again.tables[0]->fields[0]->properties, "DEFAULT"), text);
    // A folder can be opened on some systems although it cannot be read as a file, so it is tried
    // beside a path that does not exist.
    EXPECT_EQ(read_desc(folder.c_str(), again, reports), DESC_UNREADABLE);
    EXPECT_EQ(read_desc((folder / "none").c_str(), again, reports), DESC_UNREADABLE);
    // The stream is a temporary, so it is closed and its bytes are on their way to the file before
    // the next line reads it. These are the first bytes of a PNG image: readable, but no
    // description.
    std::ofstream(folder / "photo.png") << "\x89PNG\r\n\x1a\n";
    EXPECT_EQ(read_desc((folder / "photo.png").c_str(), again, reports), DESC_OTHER_FILE);
}

TEST_F(SavedDescription, ReplacesAFileThroughItsLinksAndKeepsItsMode)
{
    const auto path = folder / "a.books", link = folder / "link", new_link = folder / "new link";
    std::ofstream(path) << "old";
    // Sets the mode outright, as the mode of a new file depends on the umask of whoever runs the
    // tests.
    chmod(path.c_str(), 0640);
    std::filesystem::create_symlink("a.books", link);
    // This link points to a file that does not exist yet, so saving has to create the target and
    // not put a file in the link's place.
    std::filesystem::create_symlink("new.books", new_link);
    EXPECT_TRUE(save_desc(link.c_str(), *file));
    EXPECT_TRUE(save_desc(new_link.c_str(), *file));
    EXPECT_EQ(contents(path), whole_file);
    EXPECT_EQ(contents(folder / "new.books"), whole_file);
    EXPECT_TRUE(std::filesystem::is_symlink(link) && std::filesystem::is_symlink(new_link));
    struct stat now;
    ASSERT_EQ(stat(path.c_str(), &now), 0);
    // Masks the type of the file away and compares the nine permission bits.
    EXPECT_EQ(now.st_mode & 0777, 0640u);
    // The four entries are a.books, new.books and the two links. A fifth would be a helper file
    // that saving left behind.
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder), {}), 4);
}

TEST_F(SavedDescription, ReportsWhatWasNotWritten)
{
    // Each write to this Linux device fails as if the disk were full. Saving must report that, and
    // must not put a plain file in the device's place, which the next line checks.
    EXPECT_FALSE(save_desc("/dev/full", *file));
    EXPECT_TRUE(std::filesystem::is_character_file("/dev/full"));
    EXPECT_FALSE(save_desc(folder.c_str(), *file));
    // The folder of the file is missing, and saving does not create it.
    EXPECT_FALSE(save_desc((folder / "none" / "a.books").c_str(), *file));
}

// The first writing may tidy up its input, so it need not equal it. What was written is already
// tidy and has to survive another round unchanged; any difference means that something was lost or
// read as something else.
TEST(DescFile, TakesAnyInputAndLosesNothingOfWhatItRead)
{
    // Joins odd letter case, options without values, a heading inside an unknown section and mixed
    // line ends, which the tidy sample does not have.
    const char by_hand[] =
        "# mine\nBegin Tables\n\t Main window \n\t\tn : Record x\n\t\t\tFORMAT\nEnd\nBegin SubTables\n\tA\n"
        "\t\tviewable as list\n\t\twith every fields.\n\t\twith only the following fields\n\t\t\tn\n"
        "\t\t\t\tdescription\nEnd\nBegin misc\n\tOther windows\n\t\tlist\n\t\t\tbind to\n"
        "\t\t\t\tform\n\t\t\twidth=9\nEnd\r\nBegin colours\n\tMain window\n\t\tx\nEnd\n";
    fuzz({whole_file, by_hand}, [](const std::string &input) {
        const std::string written = write_desc(*parsed(input));
        EXPECT_EQ(write_desc(*parsed(written)), written);
    });
}
