// People. They look to +z, so that their left is +x.
#pragma once

#include "tools/generate/sceniva/model_art/model_maker.h"
#include "tools/generate/sceniva/model_art/outline.h"

// Where the elbow or knee of a bent limb is.
inline QVector3D bend_between(const QVector3D &from, const QVector3D &to, double upper, double lower,
                              const QVector3D &outwards)
{
    // Solves the triangle of the two bones and the line between their ends. With bones of 0.5 and
    // 0.5 and a distance of 0.8, `along` is 0.4 and `height` 0.3. The distance is held just below
    // full reach, so a limb stays slightly bent. `from` and `to` must differ, as the length is a
    // divisor.
    const QVector3D line = to - from;
    const double length = std::min(double(line.length()), 0.999 * (upper + lower));
    const double along = (upper * upper - lower * lower + length * length) / (2 * length);
    // Where the ends are too close for the bones, the root would be of a negative number; the
    // joint then stays on the line.
    const double height = std::sqrt(std::max(0.0, upper * upper - along * along));
    const QVector3D direction = line.normalized();
    // Keeps the part of `outwards` that is square to the limb, so a rough direction is enough. It
    // must not run along the limb itself, or nothing is left to point with.
    const QVector3D side = (outwards - direction * QVector3D::dotProduct(outwards, direction)).normalized();
    return from + direction * float(along) + side * float(height);
}

// A level cut through a body: `wide` and `deep` are half sizes, and `forward` moves the centre
// along z, backwards if negative.
struct Slice {
    double height, wide, deep, forward = 0;
};

// Gives the slices to loft() in the order of the list; the lists here go from the bottom up.
inline Solid stack(const std::vector<Slice> &slices, double power = 2.3, int sides = 20)
{
    std::vector<Ring> rings;
    for (const Slice &slice : slices)
        rings.push_back(
            {vec(0, slice.height, slice.forward), vec(slice.wide, 0, 0), vec(0, 0, -slice.deep), power});
    return loft(rings, sides);
}

// Builds one figure into a ModelMaker that it does not own and that must outlive it. torso() comes
// first: it sets the neck for head(), the shoulders for arm() and, for a man, the part that leg()
// goes on with. Arms and legs are given by their ends, and bend_between() finds the joint.
class Person
{
public:
    Person(ModelMaker &maker, bool woman) : maker(maker), woman(woman) {}

    // From the hip joints up; `place` brings these to where they are.
    void torso(const QMatrix4x4 &place, bool seated)
    {
        maker.part();
        if (woman) {
            maker << place * stack({{-0.07, 0.150, 0.115, -0.005},
                                    {0.00, 0.170, 0.130, -0.005},
                                    {0.07, 0.152, 0.118, -0.003},
                                    {0.14, 0.125, 0.098},
                                    {0.19, 0.119, 0.092, 0.002},
                                    {0.26, 0.128, 0.100, 0.010},
                                    {0.33, 0.143, 0.122, 0.020},
                                    {0.38, 0.146, 0.118, 0.016},
                                    {0.44, 0.146, 0.092},
                                    {0.48, 0.125, 0.076, -0.006},
                                    {0.505, 0.080, 0.060, -0.010},
                                    {0.515, 0.055, 0.050, -0.010}});
            // The standing skirt hangs 0.42 below the hip joints, to y = 0.50 for a figure placed
            // at 0.92. It stays in the part of the upper body, so no line parts them. Seated, the
            // caller lays a skirt over the thighs instead.
            if (!seated)
                maker << place * stack({{-0.42, 0.215, 0.180},
                                        {-0.30, 0.203, 0.165},
                                        {-0.14, 0.186, 0.145},
                                        {0.00, 0.174, 0.134, -0.005},
                                        {0.06, 0.150, 0.116, -0.003}});
        } else {
            maker << place * stack({{-0.075, 0.177, 0.130},
                                    {0.00, 0.174, 0.128},
                                    {0.08, 0.166, 0.122, 0.004},
                                    {0.17, 0.166, 0.118, 0.006},
                                    {0.27, 0.180, 0.124, 0.008},
                                    {0.37, 0.191, 0.126, 0.004},
                                    {0.44, 0.194, 0.112, -0.004},
                                    {0.475, 0.182, 0.094, -0.010},
                                    {0.505, 0.145, 0.080, -0.014},
                                    {0.528, 0.102, 0.070, -0.016},
                                    {0.545, 0.070, 0.064, -0.014},
                                    {0.565, 0.064, 0.062, -0.010}});
            // The seat of the trousers is a part of its own. Its upper end, 0.166 wide, is hidden
            // in the shirt, which is about 0.175 wide there. leg() needs the number to add the
            // legs to the same part.
            maker.part() << place * stack({{-0.13, 0.05, 0.05},
                                           {-0.10, 0.09, 0.080},
                                           {-0.06, 0.14, 0.105},
                                           {-0.02, 0.166, 0.120}});
            trousers = maker.partNumber();
        }
        // Neck and shoulders are taken through `place`, so head and arms follow when the body
        // leans. The hips are not stored; leg() gets them from its caller.
        neck = place * at(0, woman ? 0.49 : 0.525, -0.008);
        for (int side : {-1, 1})
            shoulder[side > 0] =
                place.map(vec(side * (woman ? 0.148 : 0.194), woman ? 0.428 : 0.440, -0.004));
    }

    // Angles are in degrees: a positive `turned` looks to the figure's left, a positive `nodding`
    // looks down. The nod is applied first, about the neck, and the turn after it.
    void head(double turned, double nodding)
    {
        const QMatrix4x4 place = neck * turn(turned, 0, 1, 0) * turn(nodding, 1, 0, 0);
        const double thick = woman ? 0.046 : 0.057;
        maker << place * tube({{vec(0, -0.02, -0.01), thick * 1.1},
                               {vec(0, 0.05, 0), thick},
                               {vec(0, 0.12, 0.012), thick}},
                              14);
        // The scale is innermost, so it enlarges the man's head about the chin without moving it
        // on the neck: 0.232 becomes about 0.246 high.
        const QMatrix4x4 skull = place * at(0, 0.065, 0.01) * scaled(woman ? 1 : 1.06);
        maker.part();
        // `forward` shrinks from the chin upwards and so shapes the profile: the front is at 0.062
        // + 0.016 = 0.078 at the chin and at 0.003 + 0.094 = 0.097 at y = 0.125.
        maker << skull * stack({{0.000, 0.016, 0.016, 0.062},
                                {0.007, 0.033, 0.032, 0.050},
                                {0.027, 0.047, 0.054, 0.034},
                                {0.055, 0.057, 0.073, 0.020},
                                {0.085, 0.065, 0.083, 0.011},
                                {0.112, 0.070, 0.089, 0.005},
                                {0.125, 0.072, 0.094, 0.003},
                                {0.150, 0.074, 0.095, 0.001},
                                {0.178, 0.072, 0.092, -0.003},
                                {0.203, 0.062, 0.080, -0.006},
                                {0.222, 0.043, 0.056, -0.008},
                                {0.232, 0.016, 0.022, -0.008}});
        // The nose is in the part of the head: it changes the profile from the side but gets no
        // line of its own from the front.
        maker << skull * tube({{vec(0, 0.122, 0.090), 0.007},
                               {vec(0, 0.098, 0.100), 0.010},
                               {vec(0, 0.080, 0.107), 0.015, 0.010}},
                              8, {1, 0, 0}, true);
        // The woman's hair is 0.086 wide at y = 0.120, further out than ears at 0.073 would be.
        if (!woman)
            for (int side : {-1, 1})
                maker << skull * at(side * 0.073, 0.102, -0.002) * turn(side * 20, 0, 1, 0) *
                             ball(vec(0.008, 0.030, 0.018), 8);
        hair(skull);
    }

    // `outwards` is where the elbow points, `palm` where the inside of the hand looks.
    void arm(int side, const QVector3D &wrist, const QVector3D &outwards, const QVector3D &fingers,
             const QVector3D &palm, double curl = 0.25)
    {
        // Set by torso(); before that call it is the origin.
        const QVector3D from = shoulder[side > 0];
        const double thin = woman ? 0.80 : 1;
        // The man reaches 0.295 + 0.255 = 0.55 from shoulder to wrist, the woman about 0.51. A
        // wrist further away would stretch the forearm, as the tube below goes to the given point
        // in any case.
        const QVector3D elbow =
            bend_between(from, wrist, 0.295 * (woman ? 0.93 : 1), 0.255 * (woman ? 0.93 : 1), outwards);
        // The sleeve starts 0.06 inside the body, so that no gap opens at the shoulder.
        const QVector3D inwards = from - vec(side * 0.06, 0.004, 0);
        // The sleeve ends here and the bare arm begins here, 0.006 thinner. Sleeve, arm and hand
        // are one part, which gives the arm a line where it passes before the body.
        const QVector3D half = from + (elbow - from) * 0.55f;
        maker.part();
        maker << tube(bent({{inwards, 0.050 * thin},
                            {from, 0.056 * thin},
                            {from + (elbow - from) * 0.3f, 0.052 * thin},
                            {half, 0.049 * thin}},
                           2),
                      12, {0, 0, 1}, true);
        maker << tube(bent({{half, 0.043 * thin},
                            {elbow, 0.038 * thin},
                            {elbow + (wrist - elbow) * 0.3f, 0.040 * thin},
                            {wrist, 0.026 * thin}},
                           3),
                      10, {0, 0, 1}, true);
        hand(side, wrist, fingers, palm, curl);
    }

    // `forwards` is where the knee points. `feet` turns the toes outwards in degrees, on both
    // sides alike, as it is multiplied by `side`.
    void leg(int side, const QVector3D &hip, const QVector3D &ankle, const QVector3D &forwards,
             double feet = 8)
    {
        const double length = woman ? 0.94 : 1;
        // The standing man has about 0.816 between hip and ankle on his right and 0.824 of bone,
        // so the knee comes forward by about 0.057.
        const QVector3D knee = bend_between(hip, ankle, 0.418 * length, 0.406 * length, forwards);
        const auto between = [](const QVector3D &a, const QVector3D &b, double t) {
            return a + (b - a) * float(t);
        };
        // The calf swells to the back. `forwards` is used at its given length here, so a longer
        // vector moves the calf further.
        const QVector3D calf = between(knee, ankle, 0.3) - forwards * 0.012f;
        if (woman)
            maker.part() << tube(bent({{hip, 0.082},
                                       {between(hip, knee, 0.5), 0.070},
                                       {knee, 0.050},
                                       {calf, 0.051},
                                       {between(knee, ankle, 0.7), 0.036},
                                       {ankle, 0.028}},
                                      3),
                                 12, {1, 0, 0}, true);
        else {
            // Both legs go back to the part of the seat, so the trousers are drawn as one area.
            // shoe() then starts a new part, so nothing that follows lands in the trousers.
            maker.resumePart(trousers);
            maker << tube(bent({{hip, 0.092},
                                {between(hip, knee, 0.5), 0.082},
                                {knee, 0.064},
                                {calf, 0.064},
                                {between(knee, ankle, 0.7), 0.056},
                                {ankle + vec(0, -0.03, 0.006), 0.056, 0.064}},
                               3),
                          12, {1, 0, 0});
        }
        // The origin of a shoe is 0.085 below the ankle: the man's ankles at y = 0.085 put his
        // soles on y = 0. His trousers end 0.03 below the ankle and so overlap the shoe.
        shoe(vec(ankle.x(), ankle.y() - 0.085, ankle.z()), side * feet);
    }

private:
    static QMatrix4x4 scaled(double factor)
    {
        QMatrix4x4 matrix;
        matrix.scale(float(factor));
        return matrix;
    }

    void hair(const QMatrix4x4 &skull)
    {
        maker.part();
        // Rings that rise to the front leave the face free.
        const double more = woman ? 1.05 : 1;
        // A ring is given by its front and back points: the centre is halfway, and half the way
        // from front to back is the second axis. The first ring lies at y = 0.168 over the
        // forehead and at 0.045 in the neck. `more` widens and deepens the woman's hair but does
        // not raise it.
        const auto ring = [&](double frontY, double frontZ, double backY, double backZ, double wide) {
            return Ring{vec(0, (frontY + backY) / 2, (frontZ + backZ) / 2), vec(wide * more, 0, 0),
                        vec(0, (backY - frontY) / 2, (backZ - frontZ) / 2 * more), 2.2};
        };
        maker << skull *
                     loft({ring(0.168, 0.092, 0.045, -0.070, 0.073), ring(0.176, 0.103, 0.060, -0.088, 0.079),
                           ring(0.202, 0.098, 0.110, -0.107, 0.082), ring(0.228, 0.070, 0.172, -0.104, 0.074),
                           ring(0.243, 0.030, 0.222, -0.070, 0.046),
                           ring(0.246, 0.000, 0.242, -0.030, 0.014)},
                          20);
        // Long hair falls to 0.085 below the chin. It stays behind the face: at y = 0.060 its
        // front is at -0.036 + 0.066 = 0.030.
        if (woman)
            maker << skull * stack({{-0.085, 0.050, 0.014, -0.072},
                                    {-0.060, 0.078, 0.032, -0.068},
                                    {0.000, 0.090, 0.050, -0.052},
                                    {0.060, 0.090, 0.066, -0.036},
                                    {0.120, 0.086, 0.078, -0.026},
                                    {0.170, 0.080, 0.080, -0.020}});
    }

    void hand(int side, const QVector3D &wrist, const QVector3D &fingers, const QVector3D &palm, double curl)
    {
        const QVector3D along = fingers.normalized();
        // Takes out what runs along the fingers, so a rough `palm` is enough, as long as it is not
        // parallel to them.
        const QVector3D inside = (palm - along * QVector3D::dotProduct(palm, along)).normalized();
        const QVector3D thumbSide = QVector3D::crossProduct(along, inside) * float(side);
        const double size = woman ? 0.88 : 1;
        const auto place = [&](double forward, double in, double aside) {
            return wrist + along * float(forward * size) + inside * float(in * size) +
                   thumbSide * float(aside * size);
        };
        // `curl` bends the last two rings towards the palm. The fingertips are 0.1475 forward and
        // 0.06 in at 0.25, and 0.135 forward and 0.10 in at 0.5, before `size`. The first ring
        // starts inside the forearm.
        maker << tube({{place(-0.01, 0, 0), 0.026 * size, 0.020 * size},
                       {place(0.03, 0, 0), 0.036 * size, 0.017 * size},
                       {place(0.08, 0.002, 0), 0.041 * size, 0.015 * size},
                       {place(0.12, 0.01 + curl * 0.06, 0), 0.037 * size, 0.011 * size},
                       {place(0.16 - curl * 0.05, 0.02 + curl * 0.16, 0), 0.028 * size, 0.009 * size}},
                      8, thumbSide, true, 2.5);
        maker << tube({{place(0.015, 0.004, 0.022), 0.013 * size},
                       {place(0.055, 0.018, 0.052), 0.012 * size},
                       {place(0.090, 0.030, 0.056), 0.009 * size}},
                      6, inside, true);
    }

    void shoe(const QVector3D &place, double degrees)
    {
        const QMatrix4x4 foot = at(place) * turn(degrees, 0, 1, 0);
        // An upright ring across the foot, from `low` to `high`; the slices run from the heel at
        // negative z to the toes.
        const auto slice = [&](double z, double wide, double low, double high) {
            return Ring{vec(0, (low + high) / 2, z), vec(wide, 0, 0), vec(0, (high - low) / 2, 0), 2.8};
        };
        maker.part();
        if (woman) { // raised at the heel
            maker << foot * loft({slice(-0.055, 0.016, 0.050, 0.075), slice(-0.045, 0.027, 0.042, 0.095),
                                  slice(0.00, 0.028, 0.036, 0.092), slice(0.06, 0.033, 0.008, 0.064),
                                  slice(0.11, 0.038, 0, 0.044), slice(0.15, 0.030, 0, 0.032),
                                  slice(0.175, 0.010, 0.002, 0.018)},
                                 12);
            // The heel fills the space under the raised back of the shoe, from the ground up to
            // 0.05.
            maker << foot * tube({{vec(0, 0, -0.042), 0.008}, {vec(0, 0.05, -0.036), 0.018}}, 8);
            return;
        }
        maker << foot * loft({slice(-0.092, 0.022, 0.004, 0.055), slice(-0.080, 0.034, 0, 0.080),
                              slice(-0.03, 0.038, 0, 0.098), slice(0.03, 0.041, 0, 0.092),
                              slice(0.08, 0.046, 0, 0.068), slice(0.13, 0.048, 0, 0.056),
                              slice(0.17, 0.038, 0, 0.046), slice(0.192, 0.018, 0.004, 0.030)},
                             12);
    }

    ModelMaker &maker;
    const bool woman;
    // Set by torso() for a man; the woman's legs do not use it.
    int trousers = 0;
    QMatrix4x4 neck;
    // Index 0 is the side -1, the figure's right; index 1 is the side +1.
    QVector3D shoulder[2];
};

inline ModelMaker man_standing()
{
    ModelMaker maker;
    Person man(maker, false);
    man.torso(at(0, 0.92, 0), false);
    man.head(6, 2);
    // The hips lie 0.02 below the origin of the body, inside the trousers, so the tops of the legs
    // are hidden. The ankles differ in z, which puts the left foot forward.
    man.leg(-1, vec(-0.088, 0.90, 0), vec(-0.115, 0.085, -0.03), {0, 0, 1}, 12);
    man.leg(1, vec(0.088, 0.90, 0), vec(0.125, 0.085, 0.05), {0, 0, 1}, 14);
    // The wrist is about 0.495 from the shoulder, less than the reach of 0.55, so the elbow stands
    // out by about 0.12, mostly to the back.
    man.arm(-1, vec(-0.275, 0.875, 0.055), {-0.3f, 0, -1}, {0.05f, -1, 0.2f}, {1, 0, 0});
    man.arm(1, vec(0.272, 0.880, 0.075), {0.3f, 0, -1}, {-0.05f, -1, 0.25f}, {-1, 0, 0});
    return maker;
}

inline ModelMaker woman_standing()
{
    ModelMaker maker;
    Person woman(maker, true);
    woman.torso(at(0, 0.92, 0), false);
    woman.head(-8, 0);
    woman.leg(-1, vec(-0.075, 0.88, 0), vec(-0.085, 0.115, -0.02), {0, 0, 1}, 8);
    woman.leg(1, vec(0.075, 0.88, 0), vec(0.090, 0.115, 0.05), {0, 0, 1}, 16);
    woman.arm(-1, vec(-0.225, 0.900, 0.06), {-0.3f, 0, -1}, {0.05f, -1, 0.25f}, {1, 0, 0});
    // The wrist is just 0.32 from the shoulder, so the elbow is pushed out by about 0.20, mostly
    // sideways. The small curl keeps the hand nearly flat.
    woman.arm(1, vec(0.190, 1.035, 0.045), {1, 0, -0.5f}, {-0.45f, -0.6f, 0.75f}, {-1, 0, -0.3f},
              0.1); // on the hip
    return maker;
}

// ---- Seated --------------------------------------------------------------------------------------------

inline void chair(ModelMaker &maker)
{
    constexpr double seat = 0.445;
    // The turn lays the plate flat with its thickness upwards, so the seat is from 0.445 to 0.48.
    // The front legs end at 0.455, inside it.
    maker.part() << at(0, seat, 0.01) * turn(-90, 1, 0, 0) * plate(rounded(0.43, 0.42, 0.05), 0.035);
    maker.part();
    for (int side : {-1, 1}) {
        maker << rod(vec(side * 0.185, seat + 0.01, 0.185), vec(side * 0.195, 0, 0.205), 0.014);
        // A back leg and the post of the backrest are one tube, from the floor past the seat to
        // 0.87.
        maker << tube(bent({{vec(side * 0.185, 0, -0.245), 0.014},
                            {vec(side * 0.180, seat, -0.185), 0.014},
                            {vec(side * 0.180, 0.87, -0.265), 0.014}}),
                      8, {1, 0, 0}, true);
    }
    maker.part();
    std::vector<Ring> back; // bent round the sitter
    // Nine upright rings from x = -0.196 to 0.196. The square of i brings the ends forward by
    // 0.0015 * 16 = 0.024 against the middle.
    for (int i = -4; i <= 4; ++i)
        back.push_back(
            {vec(i * 0.049, 0.74, -0.262 + 0.0015 * i * i), vec(0, 0.115, -0.018), vec(0, 0, 0.010), 5});
    maker << loft(back, 12);
}

inline void stool(ModelMaker &maker)
{
    maker.part() << at(0, 0.415, 0) *
                        lathe({{0.15, 0}, {0.165, 0.008}, {0.172, 0.03}, {0.165, 0.055}, {0.14, 0.065}}, 20);
    maker.part();
    for (int leg = 0; leg < 4; ++leg) {
        // The legs stand on the diagonals. `next` is the leg a quarter turn on; for the last one
        // it is the first again, so the crossbars close.
        const double angle = pi / 4 + leg * pi / 2, next = angle + pi / 2;
        const auto place = [](double around, double radius, double height) {
            return vec(radius * std::cos(around), height, radius * std::sin(around));
        };
        maker << rod(place(angle, 0.12, 0.42), place(angle, 0.21, 0), 0.013);
        // A radius of 0.182 puts the ends of the bar on the legs: at a height of 0.13 a leg is at
        // 0.21 - 0.09 * 0.13 / 0.42, which is about 0.182.
        maker << rod(place(angle, 0.182, 0.13), place(next, 0.182, 0.13), 0.009);
    }
}

// His hands are before him, where drums, keys or a desk can be.
inline ModelMaker man_sitting()
{
    ModelMaker maker;
    stool(maker);
    Person man(maker, false);
    // Leans forward by 8 degrees, and the shoulders with it. The seat of the trousers starts 0.13
    // below this origin, at about 0.435, and so sinks into the stool, whose top is at 0.48.
    man.torso(at(0, 0.565, -0.02) * turn(8, 1, 0, 0), true);
    man.head(8, 6);
    // The knees point up and outwards. Hips are plain coordinates, so they must be moved by hand
    // when the body is placed elsewhere.
    man.leg(-1, vec(-0.09, 0.55, 0.0), vec(-0.17, 0.085, 0.36), {-0.25f, 1, 0.5f}, 14);
    man.leg(1, vec(0.09, 0.55, 0.0), vec(0.19, 0.085, 0.27), {0.2f, 1, 0.5f}, 14);
    man.arm(-1, vec(-0.20, 0.80, 0.34), {-0.6f, -1, -0.3f}, {0.15f, 0.05f, 1}, {0, -1, 0}, 0.5);
    man.arm(1, vec(0.20, 0.76, 0.32), {0.6f, -1, -0.3f}, {-0.15f, -0.05f, 1}, {0, -1, 0}, 0.5);
    return maker;
}

inline ModelMaker woman_sitting()
{
    ModelMaker maker;
    chair(maker);
    Person woman(maker, true);
    // Leans back by 4 degrees. `true` leaves out the hanging skirt, which would go down through
    // the chair.
    woman.torso(at(0, 0.575, -0.06) * turn(-4, 1, 0, 0), true);
    woman.head(-10, 4);
    woman.leg(-1, vec(-0.080, 0.555, -0.03), vec(-0.055, 0.115, 0.33), {0, 1, 0.4f}, 4);
    woman.leg(1, vec(0.080, 0.555, -0.03), vec(0.065, 0.115, 0.39), {0, 1, 0.4f}, 8);
    // The skirt lies over the thighs.
    maker.part();
    // Runs from behind the hips to z = 0.36, where both knees come out with the ankles given
    // above. Moving an ankle moves its knee, and the skirt has to follow.
    maker << tube(bent({{vec(0, 0.56, -0.10), 0.165, 0.105},
                        {vec(0, 0.565, 0.05), 0.185, 0.100},
                        {vec(0, 0.575, 0.22), 0.175, 0.092},
                        {vec(0, 0.555, 0.36), 0.150, 0.085}}),
                  16, {1, 0, 0}, false, 2.8);
    // The wrists are just above the lap: the top of the skirt is at 0.575 + 0.092 = 0.667 near
    // there. With the palms down, the hands lie on it.
    woman.arm(-1, vec(-0.110, 0.695, 0.20), {-1, 0, -0.4f}, {0.45f, -0.1f, 1}, {0, -1, 0});
    woman.arm(1, vec(0.115, 0.700, 0.17), {1, 0, -0.4f}, {-0.5f, -0.05f, 1}, {0, -1, 0});
    return maker;
}
