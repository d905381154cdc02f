/*
 * Joins two text tables into one flat lookup object.
 */
import { enDocsPart1 } from './enDocsPart1';
import { enDocsPart2 } from './enDocsPart2';

/**
 * A key in both parts would take its enDocsPart2 text.
 */
export const enDocs = { ...enDocsPart1, ...enDocsPart2 } as const;
