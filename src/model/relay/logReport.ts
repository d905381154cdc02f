export interface LogReportEntry {
  level?: 'debug' | 'info' | 'warn' | 'error';
  /** "ws" for relay connectivity. "internal" by default. */
  type?: string;
  wsEvent?: string;
  userId?: string;
  sessionId?: string;
  durationMs?: number;
  errorMessage?: string;
  errorStack?: string;
  metadata?: Record<string, unknown>;
}

/** The values of fields that an entry does not set. */
export type LogReportDefaults = LogReportEntry & { source?: string };

/** Log entries are not sent anywhere, so these functions do nothing. */
export function initLogReporter(_getBaseUrl: () => string, _defaults: LogReportDefaults): void {}

export function reportLog(_entry: LogReportEntry): void {}
