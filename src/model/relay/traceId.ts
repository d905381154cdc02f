/** 16 random lower-case hexadecimal digits. They identify a request in the logs and are not secret. */
export function generateTraceId(random: () => number = Math.random): string {
  let id = '';
  for (let i = 0; i < 16; i++) id += Math.floor(random() * 16).toString(16);
  return id;
}

// The app neither sets nor reads this id. Each request gets its own from `generateTraceId`.
let currentTraceId: string | null = null;

export function getCurrentTraceId(): string | null {
  return currentTraceId;
}

export function setCurrentTraceId(traceId: string | null): void {
  currentTraceId = traceId;
}
