import { CLI_VERSION } from './machines';

/** The published versions. At first, the app and all machines have the newest version. */
export class Releases {
  cliVersion = CLI_VERSION;
  manifest: object = { version: '1.0.0', platforms: {} };
}
