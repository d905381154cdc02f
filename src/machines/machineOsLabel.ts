const LABELS = new Map([
  ['macos', 'macOS'],
  ['darwin', 'macOS'],
  ['windows', 'Windows'],
  ['win32', 'Windows'],
  ['linux', 'Linux'],
]);

export const getMachineOsLabel = (os: string): string =>
  LABELS.get(os.trim().toLowerCase()) ?? (os.trim() || 'Unknown OS');
