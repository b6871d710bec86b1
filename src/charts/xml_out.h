// Writing elements once for both forms of a document: a tree of nodes, and a stream.
//
// An object that implements OvgPersist writes its content with a function (object, OvgXmlOut), which
// persist_save_with<function> makes both operations of.

#pragma once

#include "charts/persist.h"

#include <charconv>

class OvgXmlOut {
public:
    virtual ~OvgXmlOut() = default;
    virtual void start(const char *name) = 0; // an element in the current one
    virtual void end() = 0;
    virtual void attribute(const char *name, const char *value) = 0; // before any content
    virtual void content(const char *text) = 0;
    virtual void persist(const OvgPersist *gp) = 0; // its own content
};

class OvgXmlTree : public OvgXmlOut {
public:
    explicit OvgXmlTree(xmlNode *node) : node(node) {} // into an element
    explicit OvgXmlTree(xmlDoc *doc) : doc(doc) {}     // from an element of its own on

    void start(const char *name) override;
    void end() override;
    void attribute(const char *name, const char *value) override;
    void content(const char *text) override;
    void persist(const OvgPersist *gp) override { ovg_persist_dom_save(gp, node); }

    xmlNode *node = nullptr;

private:
    xmlDoc *doc = nullptr;
};

class OvgXmlStream : public OvgXmlOut {
public:
    explicit OvgXmlStream(GsfXMLOut *output) : output(output) {}

    void start(const char *name) override;
    void end() override;
    void attribute(const char *name, const char *value) override;
    void content(const char *text) override;
    void persist(const OvgPersist *gp) override { ovg_persist_sax_save(gp, output); }

private:
    GsfXMLOut *output;
};

template <auto save>
void persist_save_with(OvgPersistIface *iface)
{
    iface->dom_save = [](const OvgPersist *gp, xmlNode *node) {
        OvgXmlTree out(node);
        save(gp, out);
    };
    iface->sax_save = [](const OvgPersist *gp, GsfXMLOut *output) {
        OvgXmlStream out(output);
        save(gp, out);
    };
}

// Numbers with as many digits as lead back to them, in any locale.
template <class Number>
std::string number_as_text(Number number)
{
    char text[64];
    return {text, std::to_chars(text, std::end(text), number).ptr};
}

// "yes", "True", "1" and nothing at all are true.
bool boolean_from_text(const char *text);
