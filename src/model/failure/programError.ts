/** Whether the error comes from the script engine. It is then a mistake in the program, and its text is about the code. */
export const isProgramError = (error: unknown): boolean =>
  error instanceof TypeError || error instanceof SyntaxError || error instanceof RangeError;
