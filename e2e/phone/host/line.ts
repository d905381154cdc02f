/** The network between the phone and the service. While `isCut` is set, no request gets through. */
export interface Line {
  isCut: boolean;
}
