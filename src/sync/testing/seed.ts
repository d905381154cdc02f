/**
 * With the same `SEED` a run repeats its steps. CI always uses the same seed, so that a failure comes from
 * the change and not from chance.
 */
export const seed = Number(process.env.SEED ?? (process.env.CI ? 1 : Date.now() % 2 ** 31));
