// Objects that write themselves into both forms of a document with one function (object, OvgXmlOut).

#pragma once

#include "charts/xml_out.h"
#include "core/sheet/sheet_object.h"

template <void (*write)(const SheetObject *so, OvgXmlOut &out)>
void sheet_object_write_with(SheetObjectClass *klass)
{
    klass->write_xml_dom = [](const SheetObject *so, const XmlParseContext *, xmlNode *tree) {
        OvgXmlTree out(tree);
        write(so, out);
        return Outcome::DONE;
    };
    klass->write_xml_sax = [](const SheetObject *so, GsfXMLOut *output) {
        OvgXmlStream out(output);
        write(so, out);
    };
}
