// The module itself is built from viewer.ts by scripts/lib/pdfViewerBundle.mjs when Metro starts.
export const script: string;
