#pragma once
// Least squares with one lower and one upper bound for all variables.

#include <Eigen/Core>

Eigen::VectorXd bvls_solve(const Eigen::MatrixXd &a, const Eigen::VectorXd &b, double lo, double hi);
