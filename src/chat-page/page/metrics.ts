import type { PageMetric } from '@/chat-page/channel';
import { pageSettings } from '@/chat-page/page/settings';

export const metrics: Record<string, PageMetric> = {};

/** Whether the document's settings switch the measurements on. They are a tool for developers. */
export function metricsEnabled(): boolean {
  return pageSettings().metrics === true;
}

export function recordMetric(name: string, durationMs = 0, count = 1): void {
  if (!metricsEnabled()) return;
  const metric = metrics[name] ?? { count: 0, totalMs: 0, maxMs: 0 };
  metric.count += count;
  metric.totalMs += durationMs;
  metric.maxMs = Math.max(metric.maxMs, durationMs);
  metrics[name] = metric;
}
