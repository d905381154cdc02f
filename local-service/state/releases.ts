import { CLI_VERSION } from './machines';

/** What has been published. At first nothing newer is out, for the app or for the machines. */
export class Releases {
  cliVersion = CLI_VERSION;
  manifest: object = { version: '1.0.0', platforms: {} };
}
