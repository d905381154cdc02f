const BAR_WEIGHTS = [0.14, 0.2, 0.3, 0.46, 0.68, 0.9, 1, 0.84, 0.58, 0.38, 0.24, 0.16];

/** The bars that show how loud the person speaks, from left to right. */
export function levelMeterBars(meterLevel = 0) {
  const level = Math.min(1, Math.max(0, meterLevel || 0));
  return BAR_WEIGHTS.map((weight) => ({
    weight,
    height: 6 + Math.round(weight * 3) + Math.round(level * (10 + weight * 18)),
    opacity: Math.min(1, 0.3 + weight * 0.28 + level * 0.34),
  }));
}
