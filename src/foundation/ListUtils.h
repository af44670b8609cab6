// Nothing in the game uses this yet: for shuffling lists and trying every order of them.
#pragma once

#include <algorithm>
#include <array>
#include <ranges>
#include <utility>
#include <vector>

#include "engine/base/Random.h"

struct ListUtils {
    template <std::ranges::forward_range X>
    static auto ToList(const X& x) {
        return std::vector<std::ranges::range_value_t<X>>(std::ranges::begin(x), std::ranges::end(x));
    }

    // In another order each time, whatever a race was seeded with. A list changes, an array stays as it is.
    template <class T>
    static std::vector<T>& Shuffle(std::vector<T>& x) {
        Random::Unforeseen().Shuffle(x);
        return x;
    }
    template <class T, size_t N>
    static std::array<T, N> Shuffle(std::array<T, N> x) {
        Random::Unforeseen().Shuffle(x);
        return x;
    }

    template <class T>
    static void Swap(T& a, T& b) {
        std::swap(a, b);
    }

    template <class T>
    using Rows = std::vector<std::vector<T>>;
    template <class T>
    static std::vector<T> Row(const Rows<T>& x, size_t rowNumber) {
        return x.at(rowNumber);
    }

    // Every order of x, its own first: for a handful of things, since ten have 3.6 million.
    template <class T>
    static Rows<T> GetPermutations(std::vector<T> x) {
        Rows<T> result;
        if (!x.empty()) GetPermutation(x, 0, result);
        return result;
    }

private:
    template <class T>
    static void GetPermutation(std::vector<T>& x, size_t k, Rows<T>& result) {  // of what stands from k on
        if (k + 1 == x.size()) return result.push_back(x);
        for (size_t i = k; i < x.size(); ++i) {
            std::swap(x[k], x[i]);
            GetPermutation(x, k + 1, result);
            std::swap(x[k], x[i]);
        }
    }
};
