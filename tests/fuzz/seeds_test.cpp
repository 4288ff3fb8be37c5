// Every fuzz target accepts its own seeds. If it refused them, the fuzzer would only ever try the refusal.
#include <gtest/gtest.h>

#include "../../fuzz/mutator.h"

namespace {

struct FuzzTargets : testing::TestWithParam<size_t> {};

TEST_P(FuzzTargets, AcceptTheirSeeds) {
    constexpr size_t mostSeeds = 2;  // tried for each reader
    const std::unique_ptr<FuzzTarget> target = GetTargetKinds()[GetParam()].make();
    for (const Reader& reader : target->readers) {
        EXPECT_FALSE(reader.seeds.empty()) << reader.name;
        const Mutator mutator(reader);
        for (size_t i = 0; i < std::min(reader.seeds.size(), mostSeeds); ++i)
            EXPECT_TRUE(reader.use(mutator.Shorten(reader.seeds[i]))) << reader.name << ", seed " << i;
    }
}
INSTANTIATE_TEST_SUITE_P(, FuzzTargets, testing::Range<size_t>(0, GetTargetKinds().size()),
                         [](const auto& one) { return std::string(GetTargetKinds()[one.param].name); });

}  // namespace
