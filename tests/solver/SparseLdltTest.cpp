/*
 * Checks a sparse symmetric solver against dense elimination on random networks, then on a
 * singular system and on one with a NaN. The matrices are built as conductance networks: a link
 * takes its value off both mirrored entries and adds it to both diagonals. Values may be refilled
 * after Clear without another Analyse, and Solve turns the right side into the solution in place.
 */
#include "solver/SparseLdltU.h"

#include <gtest/gtest.h>

#include <Eigen/Dense>
#include <random>

namespace {

using TPairs = std::vector<TSparsePattern::TPair>;

TEST(SparseLdlt, AgreesWithDenseEliminationOnRandomNetworks) {
  std::mt19937 random(7);
  for (const int size : {1, 2, 5, 40, 150}) {
    std::uniform_int_distribution<int> unknown(0, size - 1);
    std::uniform_real_distribution<double> conductance(1e-6, 1.0);
    TPairs pairs;  // repeated, reversed and single unknowns among them
    for (int i = 0; i < 2 * size; ++i) pairs.push_back({unknown(random), unknown(random)});
    TSparseLdlt matrix;
    matrix.Analyse({size, pairs});
    for (int round = 0; round < 2; ++round) {  // the second uses the same pattern again
      matrix.Clear();
      Eigen::MatrixXd dense = Eigen::MatrixXd::Zero(size, size);
      for (size_t i = 0; i < pairs.size(); ++i) {
        const auto [a, b] = pairs[i];
        if (a == b) continue;
        const double value = conductance(random);
        // One call stands for both mirrored entries, which the dense matrix needs written
        // separately.
        matrix.AddPair(int(i), -value);
        matrix.AddDiagonal(a, value);
        matrix.AddDiagonal(b, value);
        dense(a, b) -= value;
        dense(b, a) -= value;
        dense(a, a) += value;
        dense(b, b) += value;
      }
      for (int i = 0; i < size; ++i) {
        // Links alone make every row sum to zero, which is singular. This term ties each unknown
        // down; at size 1 it is the whole matrix.
        matrix.AddDiagonal(i, 1e-3);
        dense(i, i) += 1e-3;
      }
      std::vector<double> x(size);
      for (double& value : x) value = conductance(random);
      const Eigen::VectorXd rhs = Eigen::Map<Eigen::VectorXd>(x.data(), size);
      matrix.Factorise();
      ASSERT_TRUE(matrix.Solve(x));
      const Eigen::VectorXd expected = dense.ldlt().solve(rhs);
      const double error = (Eigen::Map<Eigen::VectorXd>(x.data(), size) - expected).norm();
      // Relative, because solutions are large: summing the rows gives 1e-3 times the sum of x
      // equal to the sum of the right sides, so x averages about 500.
      EXPECT_LT(error, 1e-9 * expected.norm()) << size;

      // Where only a few unknowns matter, these get the same.
      const std::vector<int> few{0, size / 2};
      // Size 5 picks unknowns 0 and 2 with right sides 1 and 3; size 1 picks 0 twice. The rest
      // stay zero, and only the picked ones are compared, exactly.
      std::vector<double> all(size, 0.0);
      for (const int i : few) all[i] = 1 + i;
      std::vector<double> alone = all;
      ASSERT_TRUE(matrix.Solve(all) && matrix.Solve(alone, matrix.Pattern().PlacesFor(few)));
      for (const int i : few) EXPECT_EQ(alone[i], all[i]) << size;
    }
  }
}

TEST(SparseLdlt, AZeroPivotLeavesTheOtherPartsAlone) {
  // Unknowns 0 and 1 hang on each other only, 2 on nothing, 3 on a known value.
  const TPairs pairs{{0, 1}};
  TSparseLdlt matrix;
  matrix.Analyse({4, pairs});
  matrix.Clear();
  matrix.AddPair(0, -0.3);
  matrix.AddDiagonal(0, 0.3);
  matrix.AddDiagonal(1, 0.3);
  matrix.AddDiagonal(3, 0.5);
  // Eliminating unknown 0 leaves 0.3 - 0.3 = 0 as the pivot of 1, and 2 has no entry at all. Solve
  // must still succeed, with 2.0 / 0.5 = 4 for unknown 3.
  matrix.Factorise();
  std::vector<double> x{0.0, 0.0, 0.0, 2.0};
  EXPECT_TRUE(matrix.Solve(x));
  EXPECT_DOUBLE_EQ(x[3], 4.0);
  EXPECT_DOUBLE_EQ(x[0], x[1]);
}

TEST(SparseLdlt, ReportsASolutionThatIsNotFinite) {
  TSparseLdlt matrix;
  matrix.Analyse({2, TPairs{{0, 1}}});
  matrix.Clear();
  // Unlike a zero pivot, a NaN must make Solve return false, even though unknown 1 has an ordinary
  // diagonal.
  matrix.AddDiagonal(0, std::numeric_limits<double>::quiet_NaN());
  matrix.AddDiagonal(1, 1.0);
  matrix.Factorise();
  std::vector<double> x{1.0, 1.0};
  EXPECT_FALSE(matrix.Solve(x));
}

}  // namespace
