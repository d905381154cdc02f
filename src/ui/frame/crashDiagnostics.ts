export interface CrashBuild {
  version: string;
  deliveryVersion: string;
  otaSuffix: string;
}

/** What support needs to know of a failed screen, as the person copies it. */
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
