// Counts failures while the app runs. The app itself never reads these counts.

let revisionGaps = 0;
const errors = new Map<string, number>();

export function recordPersonalSessionHistoryError(layer: 'cache' | 'relay', code: string): void {
  const key = `${layer}:${code}`;
  errors.set(key, (errors.get(key) ?? 0) + 1);
}

export function recordPersonalSessionRevisionGap(): void {
  revisionGaps += 1;
}

/** Returns only counts, and nothing about the person or the conversation. */
export const getPersonalSessionHistoryMetrics = () => ({
  revisionGaps,
  structuredErrors: Object.fromEntries(errors),
  privacy: {
    containsAccountIdentity: false,
    containsSessionIdentity: false,
    containsMessageBody: false,
  },
});
