// The methods for settling slurries. Settings store their numbers, and users read one name of each,
// wherever it stands.
#pragma once

enum TSlurryMethod : int {
  smDurand = 0,
  smWasp = 1,
  smWilsonAddieSellgrenClift = 2,
  smSellgrenWilson = 3,
  smLiuDezhong = 4,
  smVsm = 5,
  smV50 = 6,
  smFourComponent = 7
};

inline constexpr const char* SlurryMethodNames[] = {"Durand",
                                                    "Wasp",
                                                    "Wilson, Addie, Sellgren and Clift",
                                                    "Sellgren, Wilson Four-Component Model",
                                                    "Liu Dezhong",
                                                    "Vsm",
                                                    "V50",
                                                    "4CM"};
