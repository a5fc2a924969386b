// The main of a fuzzer where libFuzzer is not at hand: some random inputs, which are the same each
// time. So each one goes on working, and runs as a test.
#include <cstdint>
#include <random>
#include <vector>

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size);

int main() {
  constexpr int inputs = 1000;
  constexpr size_t largest = 1000;
  std::mt19937 random;
  for (int i = 0; i < inputs; ++i) {
    std::vector<uint8_t> bytes(random() % largest);
    for (uint8_t& byte : bytes) byte = uint8_t(random());
    LLVMFuzzerTestOneInput(bytes.data(), bytes.size());
  }
}
