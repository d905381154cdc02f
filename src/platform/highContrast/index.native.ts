// A phone's own high contrast changes no backgrounds.
export const keepsColors = {};
export const needsBorder = {};
