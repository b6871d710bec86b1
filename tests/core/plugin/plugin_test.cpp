/*
 * Runs the plugin system on folders that each test writes for itself, from reading descriptions to
 * formulas, file formats and menu actions that call into a real module. description() makes the
 * XML text, Plugins::add() stores it beside a copy of the built sample module, and
 * Plugins::start() shuts the system down and starts it again from that folder. The module reports
 * to sample_note(), so the global notes show which of its functions ran and in what order, and
 * empty notes show that nothing has needed it yet. failure() turns the error of a call into text,
 * which the tests compare in full because nested errors tell the way they took.
 */
#include "base/places.h"
#include "core/file/file_format.h"
#include "core/formula/function.h"
#include "core/formula/parser.h"
#include "core/formula/recalc.h"
#include "core/formula/reference_text.h"
#include "core/plugin/extra_ui.h"
#include "core/plugin/loader.h"
#include "core/prefs/prefs.h"
#include "core/sheet/cell_store.h"
#include "core/workbook/workbook.h"
#include "support/folders.h"
#include "support/recording_context.h"
#include "support/scratch_folder.h"
#include "support/test_book.h"

#include <gtest/gtest.h>

static std::vector<std::string> notes; // what the sample module was asked

// Called from the sample module, which finds it in the test program by its plain C name; a C++
// name would be mangled.
extern "C" void sample_note(const char *what)
{
    notes.push_back(what);
}

using Texts = std::vector<std::string>;

// The default services of a description. Plugins made with it offer the same function, twice, and
// so compete for one name.
static const std::string functions = "<service type='function_group' id='calc'><category>Calc</category>"
                                     "<functions><function name='twice'/></functions></service>";

// The text of a description whose services are in the sample module.
static std::string description(const std::string &id, const std::string &services = functions,
                               const std::string &dependencies = "",
                               const std::string &loader = "Quadrel_Builtin:module")
{
    // The name is the same as the id. The arguments are pasted in as they are, so services and
    // dependencies must be XML themselves. The loader type is the id of a plugin and of its loader
    // service, joined by a colon.
    return "<plugin id='" + id + "'><information><name>" + id + "</name></information><dependencies>" + dependencies +
           "</dependencies><loader type='" + loader + "'><attribute name='module_file' value='sample.so'/></loader>" +
           "<services>" + services + "</services></plugin>";
}

namespace
{
// A folder of plugins, and the plugin system as a start of the program makes it from that folder.
struct Plugins : testing::Test {
    Plugins()
    {
        core_start();
        // A folder that doesn't exist, so that plugins installed on the machine don't mix with
        // those of the test.
        quadrel_lib_dir = "/nowhere";
        setenv("QUADREL_PLUGIN_PATH", folder.path.c_str(), true);
        // The preferences live as long as the process, so what a former test left in them is
        // cleared before the first start.
        qdl_gconf_set_active_plugins({});
        qdl_gconf_set_plugin_file_states({});
        qdl_gconf_set_activate_new_plugins(true);
        notes.clear();
    }
    // The body runs before the members are destroyed, so the plugins are shut down while their
    // folder is still there.
    ~Plugins() override { plugins_shutdown(); }

    void add(const std::string &id, const std::string &text)
    {
        // Writing the description comes first because it makes the subfolder; copy_file doesn't
        // create one. The folder is named by id, but the plugin gets its id from the text, and the
        // two may differ.
        folder.write(id + "/plugin.xml", text);
        std::filesystem::copy_file(build_path("tests/sample.so"), folder / (id + "/sample.so"),
                                   std::filesystem::copy_options::overwrite_existing);
    }
    // A second call in a test acts as a restart: the preferences aren't cleared here, so the new
    // start sees what the last run left in them. The errors are copied because the context ends
    // with this method.
    void start()
    {
        plugins_shutdown();
        const auto cc = recording_context_new();
        plugins_init(QDL_CMD_CONTEXT(cc.get()));
        errors = cc->errors;
    }
    QdlPlugin *plugin(const char *id) { return plugins_get_plugin_by_id(id); }
    // The ids are sorted, so expectations list them in alphabetical order, whatever the order in
    // which the folders were found.
    Texts active()
    {
        Texts ids;
        for (const QdlPlugin *plugin : plugins_get_available_plugins())
            if (qdl_plugin_is_active(plugin))
                ids.push_back(plugin->id);
        std::sort(ids.begin(), ids.end());
        return ids;
    }

    ScratchFolder folder;
    Texts errors; // of the start
};
} // namespace

// What a call says that can fail: "" when it didn't.
template <class Func, class... Args>
static std::string failure(Func func, Args... args)
{
    // The error goes in as the last argument, so this works for functions that take an OwnedError
    // pointer at their end. What they return is ignored.
    OwnedError error;
    func(args..., &error);
    return error ? error_text(error.get()) : "";
}

TEST_F(Plugins, AModuleFromThePublicHeadersIsFoundUsedSwitchedOffAndOnAgain)
{
    add("sample", description("sample"));
    start();
    EXPECT_EQ(errors, Texts{});
    EXPECT_EQ(active(), Texts{"sample"});
    EXPECT_EQ(notes, Texts{}); // nobody has needed its code

    QdlPlugin *sample = plugin("sample");
    int changes = 0;
    // The swapped connection hands the data over as the first argument, so the callback gets
    // &changes directly.
    g_signal_connect_swapped(sample, "can_deactivate_changed", G_CALLBACK(+[](int *n) { ++*n; }), &changes);
    // The second round shows that a module that was closed can be activated and loaded once more.
    for (const char *when : {"at first", "again"}) {
        SCOPED_TRACE(when);
        notes.clear();
        changes = 0;
        {
            // The formula in the book holds the function, and with it the plugin. The block ends
            // the book, and after that the plugin can be switched off.
            TestBook book("=twice(21)");
            EXPECT_EQ(book.value("A1"), "42");
            EXPECT_EQ(failure(qdl_plugin_deactivate, sample), "Plugin is still in use.");
        }
        // Once when the formula took the plugin into use and once when the book let it go.
        EXPECT_EQ(changes, 2);
        EXPECT_EQ(failure(qdl_plugin_deactivate, sample), "");
        // The module was opened for the formula and closed by the deactivation, not by the end of
        // the book alone.
        EXPECT_EQ(notes, (Texts{"init", "cleanup"}));
        EXPECT_EQ(qdl_func_lookup("twice", nullptr), nullptr);
        EXPECT_EQ(failure(qdl_plugin_activate, sample), "");
    }
}

TEST_F(Plugins, FormulasTakeTheFunctionThatIsThere)
{
    // Both plugins offer twice, so the test itself decides which comes first.
    qdl_gconf_set_activate_new_plugins(false);
    add("a", description("a"));
    add("b", description("b"));
    start();
    TestBook book;
    const std::unique_ptr<QdlExprConventions, Release<qdl_expr_conventions_free>> of_files(qdl_expr_conventions_new());
    of_files->ref_parser = rangeref_parse;
    // Puts a placeholder where a function isn't known, so the formula can be stored before any
    // plugin provides twice. Until then its value is #NAME?.
    of_files->unknown_function = qdl_func_placeholder_factory;
    const ParsePos pos = {{0, 0}, book.sheet(), book.wb};
    const OwnedExpr formula(qdl_expr_parse_str("twice(21)", &pos, QDL_EXPR_PARSE_DEFAULT, of_files.get(), nullptr));
    cell_set_expr(sheet_cell_fetch(book.sheet(), 0, 0), formula.get());
    cell_queue_recalc(book.cell("A1"));
    workbook_recalc(book.wb);
    EXPECT_EQ(book.value("A1"), "#NAME?");
    EXPECT_EQ(failure(qdl_plugin_activate, plugin("a")), "");
    // Nothing asks for a recalculation here: activating the plugin has to fill the placeholder and
    // bring the cell up to date.
    EXPECT_EQ(book.value("A1"), "42");
    EXPECT_EQ(failure(qdl_plugin_deactivate, plugin("a")), "Plugin is still in use.");
    // The formula stays with the function of "a", so "b" isn't in use and can go again at once.
    // What "a" provides must survive that, as the new formula in A2 shows.
    EXPECT_EQ(failure(qdl_plugin_activate, plugin("b")), "");
    EXPECT_EQ(failure(qdl_plugin_deactivate, plugin("b")), "");
    EXPECT_EQ(book.value("A1"), "42");
    book.type("A2", "=twice(1)");
    EXPECT_EQ(book.value("A2"), "2");
}

TEST_F(Plugins, DescriptionsThatAreWrongSayWhy)
{
    // The number in the message counts all the nodes under services from 0, text as well: in "
    // <service type='general'/> <service/>" the two blanks are 0 and 2, so the service without a
    // type is number 3.
    const std::string service =
        "Errors while reading services for plugin with id=\"a\". (Error while reading service #";
    const std::string reading = " info. (Error reading service information. (";
    const struct {
        std::string text, error;
    } cases[] = {
        {"<plugin", "File \"F\" is not valid plugin info file."},
        {"<other id='a'/>", "File \"F\" is not valid plugin info file."},
        {"<plugin/>", "Plugin has no id."},
        {"<plugin id='a-b'><loader type='x:y'/></plugin>",
         "(Plugin id contains invalid characters (a-b)., Unknown plugin name.)"},
        {description("a", functions, "", "module"), "No loader defined or loader id invalid for plugin with id=\"a\"."},
        {description("a", ""), "No services defined for plugin with id=\"a\"."},
        {description("a", " <service type='general'/> <service/>"),
         service + "3 info. (No \"type\" attribute on \"service\" element.))"},
        {description("a", "<service type='x'/>"), service + "0 info. (Unknown service type: x.))"},
        {description("a", "<service type='ui'/>"), service + "0" + reading + "Missing file name.)))"},
        {description("a", "<service type='file_opener'/>"),
         service + "0" + reading + "File opener has no description)))"},
        {description("a", "<service type='function_group'><category xml:lang='xx'>C</category></service>"),
         service + "0" + reading + "Missing function category name., Function group is empty.)))"},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.text);
        const std::string file = folder.write("a/plugin.xml", c.text);
        // The path is known only after the file is written. F stands for it between its quotes,
        // and just that one letter is replaced.
        std::string expected = c.error;
        if (const size_t place = expected.find("\"F\""); place != std::string::npos)
            expected.replace(place + 1, 1, file);
        // Reads into a bare plugin object, without a start of the system, so the message comes
        // without the text that a start puts around it.
        const Ref made(static_cast<QdlPlugin *>(g_object_new(qdl_plugin_get_type(), nullptr)));
        EXPECT_EQ(failure(plugin_info_read, made.get(), (folder / "a").c_str()), expected);
    }
    // The description of the last case is still in the folder and gives the one error.
    start(); // a folder that can't be read is left out
    ASSERT_EQ(errors.size(), 1u);
    EXPECT_NE(errors[0].find("Errors occurred while reading plugin informations from file"), std::string::npos);
}

TEST_F(Plugins, DependenciesAreActivatedFirstAndHeld)
{
    const auto needs = [](const char *id) { return "<dep_plugin id='" + std::string(id) + "'/>"; };
    // Each plugin gets a function of its own, so a clash of names can't disturb the test.
    const auto group = [](const char *name) {
        return "<service type='function_group'><category>C</category><functions><function name='" + std::string(name) +
               "'/></functions></service>";
    };
    add("A", description("A", group("fa"), needs("B")));
    add("B", description("B", group("fb"), needs("A")));
    add("C", description("C", group("fc"), needs("D")));
    add("D", description("D", group("fd")));
    add("E", description("E", group("fe"), needs("nowhere")));
    qdl_gconf_set_activate_new_plugins(false);
    start();
    const std::string step = "Error while activating plugin dependencies. (";
    // Each level puts its own message around the one below: A asks for B, B asks for A, and there
    // the cycle is noticed, since A is still being activated.
    EXPECT_EQ(failure(qdl_plugin_activate, plugin("A")),
              step + "Couldn't activate plugin with id=\"B\". (" + step +
                  "Couldn't activate plugin with id=\"A\". (Detected cyclic plugin dependencies.))))");
    EXPECT_EQ(failure(qdl_plugin_activate, plugin("E")), step + "Couldn't find plugin with id=\"nowhere\".)");
    EXPECT_EQ(failure(qdl_plugin_activate, plugin("C")), "");
    // D came along because C needs it, and C holds it until C itself is switched off.
    EXPECT_EQ(active(), (Texts{"C", "D"}));
    EXPECT_EQ(failure(qdl_plugin_deactivate, plugin("D")), "Plugin is still in use.");
    EXPECT_EQ(failure(qdl_plugin_deactivate, plugin("C")), "");
    // D stayed active after C had gone; it was merely free to be switched off.
    EXPECT_EQ(failure(qdl_plugin_deactivate, plugin("D")), "");
}

TEST_F(Plugins, TheNextStartRemembersWhatWasActiveAndReadsOnlyWhatChanged)
{
    for (const char *id : {"kept", "marked", "gone"})
        add(id, description(id, std::string("<service type='function_group'><category>C</category><functions>"
                                            "<function name='f_") +
                                    id + "'/></functions></service>"));
    start();
    EXPECT_EQ(active(), (Texts{"gone", "kept", "marked"}));
    // Takes effect at the next start: until then the plugin stays as it is.
    plugin_db_mark_plugin_for_deactivation(plugin("marked"), true);
    std::filesystem::remove_all(folder / "gone");

    start();
    EXPECT_EQ(errors, Texts{});
    EXPECT_EQ(active(), Texts{"kept"});
    // Its description hasn't changed, so the start makes do with what was stored about it. Asking
    // for the name below is what has the file read.
    EXPECT_FALSE(plugin("marked")->full_info_read);
    EXPECT_STREQ(qdl_plugin_get_name(plugin("marked")), "marked"); // read now
    EXPECT_TRUE(plugin("marked")->full_info_read);

    add("marked", description("renamed")); // another plugin in the same place is a new one
    start();
    EXPECT_EQ(active(), (Texts{"kept", "renamed"}));
    // One state for each folder that is still there: "kept" and "marked", the latter now with the
    // plugin "renamed". The state of "gone" was dropped.
    EXPECT_EQ(qdl_app_prefs->plugins_file_states.size(), 2u);
}

TEST_F(Plugins, LookingAgainFindsNewPluginsAndLetsVanishedOnesGo)
{
    add("used", description("used"));
    add("idle", description("idle", "<service type='general'/>"));
    start();
    // This formula keeps "used" in use, so the plugin can't be let go though its folder vanishes.
    // Nothing holds "idle".
    TestBook book("=twice(1)");
    add("fresh", description("fresh"));
    std::filesystem::remove_all(folder / "used");
    std::filesystem::remove_all(folder / "idle");
    std::vector<QdlPlugin *> fresh;
    OwnedError error;
    // Reports the new plugins to the caller but doesn't activate them: "fresh" isn't among the
    // active ones below, though new plugins are activated at a start in this test.
    plugins_rescan(&error, &fresh);
    ASSERT_EQ(fresh.size(), 1u);
    EXPECT_STREQ(qdl_plugin_get_id(fresh[0]), "fresh");
    EXPECT_EQ(active(), Texts{"used"});
    EXPECT_EQ(plugin("idle"), nullptr);
    // Two errors side by side: why "used" couldn't be deactivated, and the list of plugins that go
    // on without their files.
    EXPECT_EQ(
        error_text(error.get()),
        "(Errors while deactivating plugins that are no longer on disk. (Couldn't deactivate plugin \"used\" (ID: "
        "used). (Plugin is still in use.)), The following plugins are no longer on disk but are still active:\n"
        "used.\nYou should restart Quadrel now.)");
}

TEST_F(Plugins, OnlyModulesOfThisVersionAreOpened)
{
    add("a", description("a"));
    start();
    const std::string module = folder / "a/sample.so", good = folder.read("a/sample.so");
    std::string old = good;
    // The new text has the same length as the old, so everything else in the binary stays at its
    // place.
    old.replace(old.find("1.3.93-ketran"), 6, "1.3.92");
    const std::string invalid = "Module file \"" + module + "\" has invalid format. (";

    folder.write("a/sample.so", old);
    EXPECT_EQ(failure(qdl_plugin_load_base, plugin("a")),
              invalid + "Plugin version \"1.3.92-ketran\" is different from application \"1.3.93-ketran\".)");
    // Only the beginning is compared, because the rest of the message comes from the system.
    std::filesystem::remove(module);
    EXPECT_EQ(failure(qdl_plugin_load_base, plugin("a")).find("Unable to open module file \"" + module + "\". ("), 0u);
    std::string foreign = good;
    // Changes the first letter of each occurrence. What was changed no longer matches, so the
    // search moves on and ends, and the length of the file stays the same.
    for (size_t at; (at = foreign.find("plugin_file_struct")) != std::string::npos;)
        foreign[at] = 'P';
    folder.write("a/sample.so", foreign);
    EXPECT_EQ(failure(qdl_plugin_load_base, plugin("a")),
              invalid + "File doesn't contain (\"plugin_file_struct\" symbol).)");
    // The module was refused each time before its init function was called.
    EXPECT_EQ(notes, Texts{});
}

TEST_F(Plugins, AModuleClosesWithItsLastService)
{
    add("a",
        description("a", functions + "<service type='file_saver' id='table'><information><description>T"
                                     "</description></information></service><service type='ui' id='none' file='x'/>"));
    qdl_gconf_set_activate_new_plugins(false);
    start();
    // The plugin isn't active, so its services are asked for after making sure that the full
    // description has been read.
    ASSERT_TRUE(plugin_info_read_full_info_if_needed(plugin("a")));
    const auto &services = qdl_plugin_get_services(plugin("a"));
    // The services come in the order of the description: functions, saver, actions. The first two
    // share one opening of the module, hence a single "init" below.
    EXPECT_EQ(failure(plugin_service_load, services[0]), "");
    EXPECT_EQ(failure(plugin_service_load, services[1]), "");
    // The array is looked up by the id of the service followed by _ui_actions, and the sample has
    // none for "none". The failed load must not hold the module, or the cleanup below wouldn't
    // come.
    EXPECT_EQ(failure(plugin_service_load, services[2]),
              "Module file \"sample.so\" has invalid format. (File doesn't contain \"none_ui_actions\" array.)");
    plugin_service_unload(services[0], nullptr);
    EXPECT_EQ(notes, Texts{"init"});
    plugin_service_unload(services[1], nullptr);
    EXPECT_EQ(notes, (Texts{"init", "cleanup"}));
}

TEST_F(Plugins, FileFormatsAreKnownByNameWithoutTheirCode)
{
    add("f", description("f", "<service type='file_opener' id='table' priority='250'><information><description>Tables"
                              "</description></information><suffixes><suffix>csv</suffix><suffix>TSV</suffix>"
                              "<suffix>tar.gz</suffix></suffixes></service>"
                              "<service type='file_saver' id='table' format_level='Manual' file_extension='csv'"
                              " default_saver_priority='101'><information><description>Tables</description>"
                              "</information></service>"));
    start();
    EXPECT_EQ(errors, Texts{});
    QdlFileOpener *opener = qdl_file_opener_for_id("f:table");
    ASSERT_NE(opener, nullptr);
    const Ref input(gsf_input_memory_new(reinterpret_cast<const guint8 *>("x"), 1, false));
    // The case of the file name doesn't matter, but a suffix has to be given in small letters: TSV
    // in the description doesn't match data.tsv. Only the part after the last dot counts, so
    // tar.gz finds nothing, and a name without a dot has no suffix.
    const struct {
        const char *name;
        bool known;
    } cases[] = {{"DATA.CSV", true}, {"data.tsv", false}, {"a.tar.gz", false}, {"csv", false}};
    for (const auto &[name, known] : cases) {
        gsf_input_set_name(input.get(), name);
        EXPECT_EQ(qdl_file_opener_probe(opener, input.get(), FILE_PROBE_FILE_NAME), known) << name;
    }
    // The suffixes are in the description, so the module stays closed until the content has to be
    // looked at.
    EXPECT_EQ(notes, Texts{});
    EXPECT_TRUE(qdl_file_opener_probe(opener, input.get(), FILE_PROBE_CONTENT));

    QdlFileSaver *saver = qdl_file_saver_for_id("f:table");
    ASSERT_NE(saver, nullptr);
    EXPECT_EQ(qdl_file_saver_get_format_level(saver), FILE_FL_MANUAL);
    // A default_saver_priority of 101 must not make it the default.
    EXPECT_NE(qdl_file_saver_get_default(), saver);
    TestBook book;
    const auto cc = recording_context_new();
    const Ref ioc(quadrel_io_context_new(QDL_CMD_CONTEXT(cc.get())));
    qdl_file_opener_open(opener, nullptr, ioc.get(), book.wbv, input.get());
    const Ref output(gsf_output_memory_new());
    qdl_file_saver_save(saver, ioc.get(), book.wbv, output.get());
    gsf_output_close(output.get());
    // One "init" serves the opener and the saver.
    EXPECT_EQ(notes, (Texts{"init", "probe", "open", "save"}));

    // Opening and saving leave nothing in use, and switching the plugin off takes both formats out
    // of the lists.
    EXPECT_EQ(failure(qdl_plugin_deactivate, plugin("f")), "");
    EXPECT_EQ(qdl_file_opener_for_id("f:table"), nullptr);
    EXPECT_EQ(qdl_file_saver_for_id("f:table"), nullptr);
}

TEST_F(Plugins, ActionsRunTheModuleWhenTheyAreChosen)
{
    add("u", description("u", "<service type='ui' id='menu' file='menu.xml'><actions><action name='greet' label='Hi'/>"
                              "<action name='other'/></actions></service>"));
    // menu.xml doesn't exist yet, so the activation at the start fails. It succeeds once the file
    // is written.
    start();
    ASSERT_EQ(errors.size(), 1u);
    EXPECT_NE(errors[0].find("Cannot read UI description from XML file " + folder / "u/menu.xml"), std::string::npos);
    folder.write("u/menu.xml", "<ui/>");
    EXPECT_EQ(failure(qdl_plugin_activate, plugin("u")), "");
    // The actions come from the description, so offering them doesn't open the module.
    EXPECT_EQ(notes, Texts{});
    // Chooses each action of the plugin in turn. The first one opens the module, and "other"
    // leaves no note.
    qdl_app_foreach_extra_ui([](ExtraUI *ui) {
        for (const QdlAction &action : ui->actions)
            action.handler(action, nullptr);
    });
    EXPECT_EQ(notes, (Texts{"init", "greet"}));
}

TEST_F(Plugins, AGeneralServiceThatCannotStartSaysWhy)
{
    add("g", description("g", "<service type='general'/>"));
    start();
    // The message holds the whole chain, down to the reason the system gave, and the plugin stays
    // inactive.
    ASSERT_EQ(errors.size(), 1u);
    EXPECT_NE(
        errors[0].find("Initializing function inside plugin returned error. (no settings (Error while opening file "
                       "\"/no/such/file\" for reading. (No such file or directory)))"),
        std::string::npos)
        << errors[0];
    EXPECT_EQ(active(), Texts{});
}

namespace
{
// A loader that some plugin provides for others. All its code is one note.
struct ScriptLoaderFields {};
struct ScriptLoader : QdlPluginLoader, ScriptLoaderFields {};
} // namespace

// Has a plain C name for the sample module to find, like sample_note.
extern "C" GType sample_loader_type()
{
    // A type name can be registered just once in a process, so the type is kept for later calls.
    static const GType type = object_class_register<ScriptLoader, ScriptLoaderFields, QdlPluginLoaderClass>(
        "ScriptLoader", qdl_plugin_loader_get_type(), [](QdlPluginLoaderClass *klass) {
            // The attributes of the guest are accepted without a look, and loading it does no more
            // than leave a note.
            klass->set_attributes = [](QdlPluginLoader *, const auto &, OwnedError *) {};
            klass->load_base = [](QdlPluginLoader *, OwnedError *) { sample_note("script"); };
        });
    return type;
}

TEST_F(Plugins, PluginsMayLoadOthers)
{
    add("host", description("host", "<service type='plugin_loader' id='script'/>"));
    // The dependencies are empty: the link to "host" is in the loader type, the id of the plugin
    // and that of its service.
    add("guest", description("guest", functions, "", "host:script"));
    qdl_gconf_set_activate_new_plugins(false);
    start();
    // The loader isn't registered while "host" is inactive, so its type is unknown.
    EXPECT_EQ(failure(qdl_plugin_load_base, plugin("guest")),
              "Cannot load plugin loader. (Unsupported loader type \"host:script\".)");
    // Brings "host" along as if it were a dependency, because the loader comes from there.
    EXPECT_EQ(failure(qdl_plugin_activate, plugin("guest")), "");
    EXPECT_EQ(active(), (Texts{"guest", "host"}));
    EXPECT_EQ(failure(qdl_plugin_load_base, plugin("guest")), "");
    // "init" is the module of "host", opened for its loader, and "script" is that loader at work
    // for "guest".
    EXPECT_EQ(notes, (Texts{"init", "script"}));
}
