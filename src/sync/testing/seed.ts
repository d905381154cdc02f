/**
 * `SEED` plays the same steps again. CI always plays the same ones, so that it judges the change and
 * not the luck of the draw.
 */
export const seed = Number(process.env.SEED ?? (process.env.CI ? 1 : Date.now() % 2 ** 31));
