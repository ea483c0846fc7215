// colour_tool colour X Y              what a chromaticity is in the other forms
// colour_tool levels X Y EMITTER...   the brightest levels of these emitters for it, each given as X,Y,OUTPUT
// colour_tool mesh EMITTER...         their gamut mesh as a PLY file, for a 3D viewer
// colour_tool gel TEXT...             what a text names, as a patch list or a person writes it
#include <cstdio>
#include <cstdlib>
#include <cstring>

#include "engine/colour/gamut.h"
#include "engine/colour/gels.h"
#include "engine/colour/rgb_space.h"

namespace
{

// Answers questions about colours on the command line: conversions of a chromaticity, levels for a
// set of emitters, their gamut mesh, or the data of a gel. main picks the answer by the first
// word. Gels and meshes are handled first, because their arguments start right after that word,
// while the other two share X and Y and take emitters only behind them. read_emitters fills the
// list from which a CIEGamutSolver is built, and bad usage ends with exit code 2.
void show_colour(XyPair xy)
{
    const XyYColour colour = colour_value_set(xy, 1);
    const RgbColour rgb = colour_rgb_into_gamut(colour_xyY_to_rgb(colour, nullptr));
    const HsiColour hsi = colour_xyY_to_hsi(colour, nullptr);
    const CctColour cct = colour_xyY_to_cct(colour);
    // The numbers were already brought into gamut, so the note is decided by the chromaticity that
    // was asked for.
    printf("rgb  %.3f %.3f %.3f%s\n", rgb.r, rgb.g, rgb.b,
           colour_xy_visible(colour) ? "" : "  (no light has this colour)");
    printf("hsi  %.1f %.3f %.3f\n", hsi.hue, hsi.saturation, hsi.intensity);
    // cct runs backwards over a reciprocal scale of 600 mired: 0 gives 1667 K and 0.5 gives 3333
    // K. A tint of 0.5 is duv 0, and 1 is +0.05.
    if (cct.level > 0)
        printf("cct  %.0f K, duv %+.4f\n", 1e6 / ((1 - cct.cct) * 600), (cct.tint - 0.5) / 10);
}

bool read_emitters(int count, char **texts, std::vector<XyYColour> &emitters)
{
    for (int i = 0; i < count; ++i) {
        XyYColour emitter;
        // Written as a negated comparison so that a y of NaN is refused along with 0 and negative
        // ones.
        if (sscanf(texts[i], "%f,%f,%f", &emitter.x, &emitter.y, &emitter.Y) != 3 || !(emitter.y > 0)) {
            fprintf(stderr, "%s: an emitter is X,Y,OUTPUT\n", texts[i]);
            return false;
        }
        emitters.push_back(emitter);
    }
    // An empty list is refused without a message of its own.
    return count > 0;
}

void show_levels(const CIEGamutSolver &solver, XyPair xy)
{
    const EmitterLevels solved = solver.levelsFor(xy.x, xy.y);
    for (size_t i = 0; i < solved.levels.size(); ++i)
        printf("%.4f,%.4f  %5.1f %%\n", solver.emitters[i].x, solver.emitters[i].y, solved.levels[i] * 100);
    if (solved.Y < 0) {
        printf("no solution\n");
        return;
    }
    // The levels are mixed again to show what they really make, which differs from X and Y when
    // those lie outside the gamut.
    const XyYColour mixed = solver.mix(solved.levels);
    printf("makes %.4f,%.4f at %.1f %% of all light%s\n", mixed.x, mixed.y, mixed.Y * 100,
           solver.inGamut(xy.x, xy.y) < 0 ? ", the nearest they reach" : "");
}

void show_gel(const char *text)
{
    const uint16_t code = gel_code_parse(text);
    const GelRecord &gel = gel_find(code);
    printf("%s: code %u, %s, \"%s\"\n", text, code, gel_code_text(code).c_str(), gel.name);
    if (!(gel.flags & GEL_HAS_XY))
        return;
    for (int i = 0; i < 5; ++i)
        printf("  %-8s %.4f %.4f\n", qPrintable(gel_light_source(i).name), gel.xy[i].x, gel.xy[i].y);
}

int usage()
{
    fprintf(stderr, "colour_tool colour X Y | levels X Y EMITTER... | mesh EMITTER... | gel TEXT...\n"
                    "An emitter is X,Y,OUTPUT, such as 0.64,0.33,21\n");
    return 2;
}

} // namespace

int main(int argc, char **argv)
{
    // With fewer than two arguments the command stays empty, matches nothing and ends in the usage
    // text.
    const char *command = argc > 2 ? argv[1] : "";
    std::vector<XyYColour> emitters;
    if (!strcmp(command, "gel")) {
        for (int i = 2; i < argc; ++i)
            show_gel(argv[i]);
        return 0;
    }
    if (!strcmp(command, "mesh")) {
        if (!read_emitters(argc - 2, argv + 2, emitters))
            return 2;
        CIEGamutSolver(emitters).writePly();
        return 0;
    }
    if (argc < 4)
        return usage();
    const XyPair xy = {float(atof(argv[2])), float(atof(argv[3]))};
    if (!strcmp(command, "colour")) {
        show_colour(xy);
        return 0;
    }
    // The emitters are read only once the command is known to be levels.
    if (strcmp(command, "levels") || !read_emitters(argc - 4, argv + 4, emitters))
        return usage();
    show_levels(CIEGamutSolver(emitters), xy);
    return 0;
}
