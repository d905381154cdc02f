/** The connection from the phone to the service. */
export interface Line {
  isCut: boolean;
}
