interface RuntimeDuration {
  count: number;
  /** Milliseconds, like `max`. */
  total: number;
  max: number;
}

export interface RuntimeMetricSnapshot {
  enabled: boolean;
  /** When the process started or the metrics were last reset, in epoch milliseconds. */
  startedAt: number;
  counters: Record<string, number>;
  gauges: Record<string, number>;
  durationsMs: Record<string, RuntimeDuration>;
}

let enabled = false;
let startedAt = Date.now();
const counters = new Map<string, number>();
const gauges = new Map<string, number>();
const durations = new Map<string, RuntimeDuration>();

/** Metrics are off by default. A measurement switches them on. */
export function setRuntimeMetricsEnabled(value: boolean): void {
  enabled = value;
}

/** Check this before you calculate a value that is only needed for a metric. */
export const isRuntimeMetricsEnabled = (): boolean => enabled;

export function incrementRuntimeMetric(name: string, amount = 1): void {
  if (enabled) counters.set(name, (counters.get(name) ?? 0) + amount);
}

export function setRuntimeGauge(name: string, value: number): void {
  if (enabled) gauges.set(name, value);
}

export function recordRuntimeDuration(name: string, ms: number): void {
  if (!enabled || !Number.isFinite(ms) || ms < 0) return;
  const known = durations.get(name) ?? { count: 0, total: 0, max: 0 };
  durations.set(name, {
    count: known.count + 1,
    total: known.total + ms,
    max: Math.max(known.max, ms),
  });
}

export function getRuntimeMetricSnapshot(): RuntimeMetricSnapshot {
  return {
    enabled,
    startedAt,
    counters: Object.fromEntries(counters),
    gauges: Object.fromEntries(gauges),
    durationsMs: Object.fromEntries([...durations].map(([name, sum]) => [name, { ...sum }])),
  };
}

export function resetRuntimeMetrics(): void {
  startedAt = Date.now();
  counters.clear();
  gauges.clear();
  durations.clear();
}
