/** Whether the machine could not read a file because the path is a folder. */
export const isDirectoryReadError = (message: string): boolean =>
  /not a file|eisdir/i.test(message);
