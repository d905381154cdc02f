export interface LogReportEntry {
  level?: 'debug' | 'info' | 'warn' | 'error';
  /** "ws" for relay connectivity; "internal" unless given. */
  type?: string;
  wsEvent?: string;
  userId?: string;
  sessionId?: string;
  durationMs?: number;
  errorMessage?: string;
  errorStack?: string;
  metadata?: Record<string, unknown>;
}

/** Fields of every record that does not bring its own. */
export type LogReportDefaults = LogReportEntry & { source?: string };

/** Records stay on the phone: nothing is delivered, and reporting can neither fail nor block. */
export function initLogReporter(_getBaseUrl: () => string, _defaults: LogReportDefaults): void {}

export function reportLog(_entry: LogReportEntry): void {}
