/*
 * Makes the same measurements with the metrics off and then on, and compares the snapshots.
 */
import { afterEach, expect, it } from 'vitest';
import {
  getRuntimeMetricSnapshot,
  incrementRuntimeMetric,
  recordRuntimeDuration,
  resetRuntimeMetrics,
  setRuntimeGauge,
  setRuntimeMetricsEnabled,
} from '@/model/session/runtimeMetrics';

// The metrics are kept in the module, so they would otherwise carry over into a later test.
afterEach(() => {
  setRuntimeMetricsEnabled(false);
  resetRuntimeMetrics();
});

function record() {
  incrementRuntimeMetric('bytes', 5);
  incrementRuntimeMetric('bytes');
  setRuntimeGauge('open', 1);
  // Only 0 and 4 are recorded, which gives count 2 and total 4. Negative and non-finite durations
  // are ignored.
  for (const ms of [0, 4, -1, Number.NaN, Number.POSITIVE_INFINITY]) {
    recordRuntimeDuration('connect', ms);
  }
}

it('records only while it is switched on', () => {
  record();
  expect(getRuntimeMetricSnapshot()).toMatchObject({
    enabled: false,
    counters: {},
    gauges: {},
    durationsMs: {},
  });
  setRuntimeMetricsEnabled(true);
  // The counter reaches 5 + 1 = 6, not 12, because the first round left nothing behind.
  record();
  expect(getRuntimeMetricSnapshot()).toMatchObject({
    enabled: true,
    counters: { bytes: 6 },
    gauges: { open: 1 },
    durationsMs: { connect: { count: 2, total: 4, max: 4 } },
  });
});
