/*
 * Reads a mapper project from XML into plain records of fixtures and mapped elements, in a single
 * pass over the stream. Each reading method is entered on the start tag of its element and has to
 * use up everything to the end tag, since the caller's loop goes on from there. An error, whether
 * in the XML or raised for a bad measure, ends all these loops. The project is then given out only
 * when its root element was read to the end without one.
 */
#include "engine/palettes/grids/mapper_project.h"

#include <QXmlStreamReader>
#include <cmath>

#include "engine/foundation/host/host.h"
#include "engine/palettes/grids/grid_files.h"

namespace
{

class ProjectReader
{
public:
    explicit ProjectReader(QIODevice &file) : xml(&file) {}

    std::optional<MapperProject> read()
    {
        // Also ends for a file with another root element: that is skipped, complete stays false
        // and the caller gets nothing.
        while (xml.readNextStartElement())
            if (is("LEDMapperProject"))
                read_project();
            else
                xml.skipCurrentElement();
        if (complete)
            return project;
        host_log_debug("XML error %i", int(xml.error()));
        return {};
    }

private:
    bool is(const char *name) const { return xml.name() == QLatin1String(name); }
    bool has(const char *name) const { return xml.attributes().hasAttribute(name); }
    QString attribute(const char *name) const { return xml.attributes().value(name).toString(); }

    void read_project()
    {
        while (xml.readNextStartElement())
            if (is("LEDFixtureLibrary"))
                read_library();
            else if (is("Mapping"))
                read_mapping();
            else
                xml.skipCurrentElement();
        // The loop above ends in the same way at the closing tag and at an error, so only this
        // test tells a whole project from one that is cut short.
        complete = !xml.hasError();
    }

    void read_library()
    {
        // The skip stands in the loop's head so that it also runs after continue. It passes over
        // the contents of each element, as the attributes are all that is needed.
        for (; xml.readNextStartElement(); xml.skipCurrentElement()) {
            if (!is("LEDFixture") || !has("manufacturer") || !has("product"))
                continue;
            MapperFixture fixture = {attribute("manufacturer"), attribute("product"), attribute("mode")};
            // A product can carry its mode behind the first underscore, and that wins over the
            // mode attribute: "Spot_16_bit" becomes product "Spot" and mode "16_bit". The mode has
            // to be copied before the product is cut.
            if (const int mode = fixture.product.indexOf('_'); mode >= 0) {
                fixture.mode = fixture.product.mid(mode + 1);
                fixture.product.truncate(mode);
            }
            project.fixtures.push_back(fixture);
        }
    }

    void read_mapping()
    {
        // Without the attribute the defaults of MapperProject stay. "80,60" gives 80 columns and
        // 60 rows.
        if (has("resolution")) {
            project.columns = attribute("resolution").section(',', 0, 0).toInt();
            project.rows = attribute("resolution").section(',', 1, 1).toInt();
        }
        while (xml.readNextStartElement())
            if (is("Element") && has("fixture"))
                read_element(project.elements.emplace_back());
            else
                xml.skipCurrentElement();
    }

    // The reference into the list stays good because nothing is added to the list until the
    // element is read. An element without an Art-Net mapping keeps universe -1.
    void read_element(MapperElement &element)
    {
        element.fixture = attribute("fixture");
        element.mode = attribute("mode");
        while (xml.readNextStartElement())
            if (is("VideoMapping"))
                read_video_area(element);
            else if (is("DMXMapping") && attribute("type") == "ArtNet")
                read_address(element);
            else
                xml.skipCurrentElement();
    }

    // Far beyond any area or angle, and small enough that sums of them stay finite.
    static constexpr float largest_measure = 1e6f;

    void read_measures(std::initializer_list<float *> measures)
    {
        // Reads past the end tag too, so the callers must not skip the element afterwards.
        const QString text = xml.readElementText();
        int field = 0;
        for (float *measure : measures) {
            *measure = text.section(',', field, field).toFloat();
            // Written as a negated comparison because NaN fails every comparison and would pass a
            // plain test for being too large. Infinities are caught as well.
            if (!(std::fabs(*measure) <= largest_measure))
                xml.raiseError();
            ++field;
        }
    }

    void read_video_area(MapperElement &element)
    {
        while (xml.readNextStartElement())
            if (is("center"))
                read_measures({&element.x, &element.y});
            else if (is("size"))
                read_measures({&element.width, &element.height});
            else if (is("rotation"))
                read_measures({&element.rotation});
            else
                xml.skipCurrentElement();
    }

    void read_address(MapperElement &element)
    {
        for (; xml.readNextStartElement(); xml.skipCurrentElement()) {
            if (!is("ArtNetMapping"))
                continue;
            bool subnet_read = false;
            bool universe_read = false;
            // With 16 universes in a subnet, as Art-Net has them, subnet 2 and universe 3 give 35.
            // The two flags are set while this is worked out, so they can be used only afterwards.
            const int address = attribute("subnet").toUShort(&subnet_read) * MAPPER_UNIVERSES_IN_SUBNET +
                                attribute("universe").toUShort(&universe_read);
            element.universe = subnet_read && universe_read ? address : -1;
            // Text that is no number gives 0, which is below the first channel and so matches no
            // head.
            element.channel = attribute("channel").toInt();
        }
    }

    QXmlStreamReader xml;
    MapperProject project;
    bool complete = false;
};

} // namespace

std::optional<MapperProject> mapper_project_read(QIODevice &file)
{
    return ProjectReader(file).read();
}
