/** The machine was asked for a file, and the path is a folder. */
export const isDirectoryReadError = (message: string): boolean =>
  /not a file|eisdir/i.test(message);
