#include "areas/inventory/advice.hpp"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace orvane {
namespace {

string told(int64_t position_milli, SalesSpeed speed, ReorderView settings = {}) {
    auto advice = buying_advice(position_milli, speed, settings);
    return fmt::format("{} {} {}", text_of(advice.kind), advice.quantity_milli.value_or(-1), advice.explanation);
}

TEST(BuyingAdvice, ShowsItsArithmetic) {
    const char* no_data =
        "sin_datos -1 Faltan datos: se necesitan ventas en al menos 14 días con stock dentro de los últimos 90 días.";
    EXPECT_EQ(told(0, {5000, 13}), no_data);
    EXPECT_EQ(told(0, {0, 90}), no_data);
    EXPECT_EQ(told(20'000, {45'000, 30}),
              "comprar 46000 Velocidad 1.500 u/día × (plazo 7 d + cobertura objetivo 30 d) + seguridad 10.50 − posición"
              " 20.000 = 46.00 u;"
              " ajustado a mínimo/múltiplo → 46 u.");
    EXPECT_EQ(
        told(21'001, {45'000, 30}),
        "no_comprar -1 Posición 21.001 u > punto de reorden 21.00 u (velocidad 1.500 × plazo 7 d + seguridad 10.50).");
    EXPECT_EQ(
        told(400'000, {45'000, 30}),
        "exceso -1 Posición 400.000 u ÷ velocidad 1.500 u/día = 266.7 días de cobertura, sobre el umbral de 180 días.");
}

TEST(BuyingAdvice, LimitsBelongToTheCheaperSide) {
    struct {
        int64_t position_milli;
        SalesSpeed speed;
        ReorderView settings;
        const char* kind;
        int64_t quantity_milli;
    } cases[] = {
        {0,
         {20'000, 30},
         {0, 30, 180, 0},
         "comprar",
         20'000},                                       // the speed is a fraction: 20 sold in 30 days are 20 to buy
        {21'000, {45'000, 30}, {}, "comprar", 45'000},  // at the reorder point
        {270'000, {45'000, 30}, {}, "no_comprar", -1},  // at the threshold of excess
        {270'001, {45'000, 30}, {}, "exceso", -1},
        {14'000, {14'000, 14}, {7, 0, 180, {}}, "comprar", 0},
        {-5'000, {14'000, 14}, {0, 1, 180, 0}, "comprar", 6'000},
    };
    for (auto& c : cases) {
        auto advice = buying_advice(c.position_milli, c.speed, c.settings);
        EXPECT_EQ(text_of(advice.kind), c.kind) << c.position_milli;
        EXPECT_EQ(advice.quantity_milli.value_or(-1), c.quantity_milli) << advice.explanation;
    }
    EXPECT_THAT(buying_advice(-5'000, {14'000, 14}, {}).explanation, testing::HasSubstr("posición -5.000 = "));
}

}  // namespace
}  // namespace orvane
