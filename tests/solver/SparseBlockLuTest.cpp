/*
 * Builds random systems of 2 by 2 blocks twice over, once in the sparse solver and once in a dense
 * Eigen matrix, and expects both to give the same solution. Analyse sees the pattern once per
 * size; each round then clears, adds, factorises and solves, so values left over from the first
 * round would show in the second.
 */
#include "solver/SparseBlockLuU.h"

#include <gtest/gtest.h>

#include <Eigen/Dense>
#include <random>

namespace {

using TPairs = std::vector<TSparsePattern::TPair>;

void Add(Eigen::MatrixXd& dense, int row, int column, const TBlock& block) {
  // Adds instead of assigning, since a repeated pair must sum up. Block row 1, column 2 covers
  // scalar rows 2-3 and columns 4-5.
  dense.block<2, 2>(2 * row, 2 * column) += Eigen::Matrix2d{{block.A, block.B}, {block.C, block.D}};
}

TEST(SparseBlockLu, AgreesWithDenseEliminationOnRandomNetworks) {
  std::mt19937 random(7);
  std::uniform_real_distribution<double> value(-1, 1);
  const auto block = [&] {
    return TBlock{value(random), value(random), value(random), value(random)};
  };
  for (const int size : {1, 2, 5, 60}) {
    std::uniform_int_distribution<int> node(0, size - 1);
    TPairs pairs;  // repeated, reversed and single nodes among them
    for (int i = 0; i < 2 * size; ++i) pairs.push_back({node(random), node(random)});
    TSparseBlockLu matrix;
    matrix.Analyse({size, pairs});
    for (int round = 0; round < 2; ++round) {  // the second uses the same pattern again
      matrix.Clear();
      Eigen::MatrixXd dense = Eigen::MatrixXd::Zero(2 * size, 2 * size);
      // AddPair takes the pair's place in the list given to Analyse, so single nodes are skipped
      // but still counted.
      for (size_t i = 0; i < pairs.size(); ++i) {
        const auto [a, b] = pairs[i];
        if (a == b) continue;
        const TBlock ofB = block();
        const TBlock ofA = block();
        matrix.AddPair(int(i), a, b, ofB, ofA);
        Add(dense, a, b, ofB);
        Add(dense, b, a, ofA);
      }
      std::vector<TValuePair> x(size);
      Eigen::VectorXd rhs(2 * size);
      for (int i = 0; i < size; ++i) {
        // Entries from pairs stay between -1 and 1; 20 on the diagonal keeps the system well
        // conditioned enough for the 1e-12 below.
        const TBlock own{20, value(random), value(random), 20};
        matrix.AddDiagonal(i, own);
        Add(dense, i, i, own);
        // Solve overwrites x with the solution, so rhs keeps the right side for the dense solver.
        rhs[2 * i] = x[i].First = value(random);
        rhs[2 * i + 1] = x[i].Second = value(random);
      }
      matrix.Factorise();
      ASSERT_TRUE(matrix.Solve(x));
      const Eigen::VectorXd expected = dense.partialPivLu().solve(rhs);
      for (int i = 0; i < size; ++i) {
        EXPECT_NEAR(x[i].First, expected[2 * i], 1e-12) << size;
        EXPECT_NEAR(x[i].Second, expected[2 * i + 1], 1e-12) << size;
      }
    }
  }
}

}  // namespace
