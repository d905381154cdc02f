/**
 * The local addresses of files sent since the app was started, by attachment id. A picture that was
 * just sent is shown from here, without loading it back from the service.
 */
export const chosenFiles = new Map<string, string>();
