/*
 * Draws a robot's head by asking, for each pixel, whether it lies in a shape of the face and in
 * none of the features cut out of it.
 */
import { type Colour, palettePng } from './palettePng';

const SIZE = 120;

type Shape = (x: number, y: number) => boolean;

const disc =
  (left: number, top: number, radius: number): Shape =>
  (x, y) =>
    Math.hypot(x - left, y - top) <= radius;

/** A rectangle with round corners. */
const plate =
  (left: number, top: number, right: number, bottom: number, radius: number): Shape =>
  (x, y) =>
    Math.hypot(Math.max(left - x, 0, x - right), Math.max(top - y, 0, y - bottom)) <= radius;

/**
 * A plate reaches its radius beyond the given edges: the last covers x 26 to 94, y 42 to 92.
 */
const FACE = [disc(60, 26, 6.5), plate(60, 26, 60, 45, 2.5), plate(37, 53, 83, 81, 11)];
const FEATURES = [disc(47, 64, 6), disc(73, 64, 6), plate(52, 80, 68, 80, 2.5)];

/** The picture of an agent: a white face on this colour. */
export const robotPng = (colour: Colour): Buffer =>
  palettePng(SIZE, SIZE, [colour, [255, 255, 255]], (x, y) => {
    const isIn = (shape: Shape) => shape(x, y);
    return FACE.some(isIn) && !FEATURES.some(isIn);
  });
