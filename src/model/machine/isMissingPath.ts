const IS_MISSING =
  /\bENOENT\b|\bENOTDIR\b|no such file|not a directory|cannot find the (?:file|path) specified/i;

/** Whether a machine has refused a request because there is nothing at the requested path. */
export const isMissingPath = (refusal: string): boolean => IS_MISSING.test(refusal);
