// The module itself is built from page/ by scripts/lib/chatPageBundle.mjs whenever a tool starts.
export const script: string;
export const sheet: string;
export const mathsScript: string;
