import { CLI_VERSION } from './machines';

/** The published versions. At first, there is no newer one for the app or for the machines. */
export class Releases {
  cliVersion = CLI_VERSION;
  manifest: object = { version: '1.0.0', platforms: {} };
}
