/** The network between the phone and the service. */
export interface Line {
  /** While this is set, no request gets through. */
  isCut: boolean;
  serviceUrl: string;
}

/** Like a name server, leads from the address that is built into the app to the service. */
export const resolve = (url: string, { serviceUrl }: Line): string =>
  url.replace(/^(http|ws)s:\/\/vantorel\.example(?=\/)/, (_, protocol) =>
    serviceUrl.replace('http', protocol),
  );
