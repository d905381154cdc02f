// scripts/lib/chatPageBundle.mjs builds the module itself from page/ whenever Metro or Vitest starts.
export const script: string;
export const sheet: string;
export const mathsScript: string;
