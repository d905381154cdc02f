export interface CrashBuild {
  version: string;
  deliveryVersion: string;
  otaSuffix: string;
}

/** The text for support that "Copy details" on the crash screen copies. */
export function crashDiagnostics(
  error: Error | null,
  componentStack: string | null | undefined,
  build: CrashBuild,
): string {
  return [
    'Vantorel crash diagnostics',
    `name: ${error?.name || 'Error'}`,
    `message: ${error?.message || 'Unknown error'}`,
    `shellVersion: ${build.version || 'unknown'}`,
    `deliveryVersion: ${build.deliveryVersion.trim() || 'unknown'}`,
    `otaSuffix: ${build.otaSuffix.trim() || 'unknown'}`,
    '',
    'componentStack:',
    componentStack?.trim() || '(empty)',
    '',
    'stack:',
    error?.stack || '(empty)',
  ].join('\n');
}

export const firstStackLine = (stack: string | undefined): string | undefined =>
  stack
    ?.split('\n')
    .map((line) => line.trim())
    .find(Boolean);
