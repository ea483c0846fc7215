/*
 * Solves a least squares problem whose variables share two bounds, by keeping a set of free
 * variables and holding the others at a bound. The outer loop frees one variable at a time, and
 * the inner loop solves for the free ones and sends back to a bound those that would cross it.
 * Both loops share one limit of 100 solves, after which the current x is returned as it is.
 */
#include "engine/colour/bvls.h"

#include <cfloat>
#include <vector>

#include <Eigen/QR>

namespace
{

enum class Where { low, free, high };

// Least squares for the free variables, with the others held where they are.
Eigen::VectorXd solveFree(const Eigen::MatrixXd &a, const Eigen::VectorXd &b, const Eigen::VectorXd &x,
                          const std::vector<int> &free)
{
    Eigen::MatrixXd columns(a.rows(), free.size());
    Eigen::VectorXd held = x;
    for (size_t k = 0; k < free.size(); ++k) {
        columns.col(k) = a.col(free[k]);
        held[free[k]] = 0;
    }
    // Zeros in held take the free columns out of the product, so only the share of the bound
    // variables is subtracted from b.
    return columns.householderQr().solve(b - a * held);
}

} // namespace

// In the manner of Stark and Parker.
Eigen::VectorXd bvls_solve(const Eigen::MatrixXd &a, const Eigen::VectorXd &b, double lo, double hi)
{
    const int count = int(a.cols());
    Eigen::VectorXd x = Eigen::VectorXd::Constant(count, lo);
    std::vector<Where> where(count, Where::low);

    for (int solves = 0; solves < 100;) {
        // The bound variable that gains most by leaving its bound becomes free.
        Eigen::VectorXd gradient = a.transpose() * (b - a * x);
        int leaving = -1;
        double gain = 0;
        for (Where side : {Where::low, Where::high})
            for (int i = 0; i < count; ++i) {
                // A positive gradient means that raising the variable lowers the error, so at the
                // high bound the sign turns.
                double g = side == Where::low ? gradient[i] : -gradient[i];
                if (where[i] == side && g > gain) {
                    gain = g;
                    leaving = i;
                }
            }
        // No bound variable can lower the error by moving inwards, so x is the optimum.
        if (leaving < 0)
            return x;
        where[leaving] = Where::free;

        // Variables that would cross a bound stop there, until the rest fits inside.
        for (bool fits = false; !fits && solves < 100; ++solves) {
            std::vector<int> free;
            for (int i = 0; i < count; ++i)
                if (where[i] == Where::free)
                    free.push_back(i);
            if (free.empty())
                break;
            Eigen::VectorXd z = solveFree(a, b, x, free);

            double reach = DBL_MAX;
            for (size_t k = 0; k < free.size(); ++k) {
                double from = x[free[k]];
                // The shortest step to a bound wins. With a high bound of 1, going from 0.5
                // towards 1.5 gives a reach of 0.5.
                if (z[k] >= hi)
                    reach = std::min(reach, (hi - from) / (z[k] - from));
                else if (z[k] <= lo)
                    reach = std::min(reach, (lo - from) / (z[k] - from));
            }
            fits = reach == DBL_MAX;
            for (size_t k = 0; k < free.size(); ++k) {
                double &value = x[free[k]];
                value = fits ? z[k] : value + reach * (z[k] - value);
                if (!fits && value <= lo)
                    where[free[k]] = Where::low;
                else if (!fits && value >= hi)
                    where[free[k]] = Where::high;
            }
        }
    }
    return x;
}
