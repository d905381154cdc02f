/**
 * Every address and id that is built into the app. A developer build can name others through
 * `EXPO_PUBLIC_…` variables. Write each of these names out in full, because the bundler replaces the text
 * `process.env.…`.
 */
const SERVICE_URL = (process.env.EXPO_PUBLIC_SERVER_URL || 'https://vantorel.example').replace(
  /\/+$/,
  '',
);

/** True for a developer build that names its server. The app then does not look for one. */
export const SERVER_IS_GIVEN = Boolean(process.env.EXPO_PUBLIC_SERVER_URL);

/** Scheme and host, no path. Both regions are served from one place at present. */
export const SERVERS = {
  cn: { url: SERVICE_URL, host: hostOf(SERVICE_URL) },
  global: { url: SERVICE_URL, host: hostOf(SERVICE_URL) },
} as const;

/** An earlier address of the service, which is still stored on some phones. */
export const FORMER_SERVER_HOST = 'api.vantorel.example';

/** Privacy page and documentation. */
export const PUBLIC_SITE_URL = process.env.EXPO_PUBLIC_SITE_URL || SERVICE_URL;

/** Room and machine invitation links start with this address and are recognised by its host. */
export const WEB_APP_URL = process.env.EXPO_PUBLIC_WEB_APP_URL || 'https://app.vantorel.example';

/** A conversation with the support team, which the guide shows as a QR code. */
export const SUPPORT_CHAT_URL =
  process.env.EXPO_PUBLIC_SUPPORT_CHAT_URL || `${PUBLIC_SITE_URL}/support`;

/** Where the support page sends e-mail; empty when there is no such address. */
export const SUPPORT_EMAIL = process.env.EXPO_PUBLIC_SUPPORT_EMAIL || '';

/** The instructions that an invitation to a room tells an AI to read. */
export const ROOM_INVITE_INSTALL_URL = `${PUBLIC_SITE_URL}/install.md`;

/** The product's page in the app store. */
export const APP_STORE_URL =
  process.env.EXPO_PUBLIC_APP_STORE_URL || `${PUBLIC_SITE_URL}/download/ios`;

/** The support room to join when the service names none. The token can be read from the bundle. */
export const officialRoomConfig = {
  roomId: process.env.EXPO_PUBLIC_OFFICIAL_ROOM_ID || '',
  inviteToken: process.env.EXPO_PUBLIC_OFFICIAL_ROOM_TOKEN || '',
};

/** The captcha vendor's challenge script. */
export const CAPTCHA_SCRIPT_URL =
  process.env.EXPO_PUBLIC_CAPTCHA_SCRIPT_URL || 'https://turing.captcha.qcloud.com/TCaptcha.js';

/** The name under which the service knows the push service of the phone's own system. */
export const PUSH_PROVIDER = process.env.EXPO_PUBLIC_PUSH_PROVIDER || 'expo';

/** The app's project at that push service; empty leaves it to the build configuration. */
export const PUSH_PROJECT_ID = process.env.EXPO_PUBLIC_PUSH_PROJECT_ID || '';

/** 24 hexadecimal digits; without them JPush is not used. */
export const JPUSH_APP_KEY = process.env.EXPO_PUBLIC_JPUSH_APP_KEY || '';

/** The package registry in which the machines' program is published. */
export const CLI_REGISTRY_URL =
  process.env.EXPO_PUBLIC_CLI_REGISTRY_URL || 'https://registry.vantorel.example';

/** Where the makers of the AI tools explain how to install them and how to sign in. */
export const AGENT_VENDOR_PAGES = {
  codex: {
    install: process.env.EXPO_PUBLIC_CODEX_INSTALL_URL || 'https://developers.openai.com/codex/cli',
    login: process.env.EXPO_PUBLIC_CODEX_LOGIN_URL || 'https://developers.openai.com/codex/auth',
  },
  claude: {
    install: process.env.EXPO_PUBLIC_CLAUDE_INSTALL_URL || 'https://code.claude.com/docs/en/setup',
    login:
      process.env.EXPO_PUBLIC_CLAUDE_LOGIN_URL || 'https://code.claude.com/docs/en/authentication',
  },
  cursor: {
    install:
      process.env.EXPO_PUBLIC_CURSOR_INSTALL_URL || 'https://cursor.com/docs/cli/installation',
    login:
      process.env.EXPO_PUBLIC_CURSOR_LOGIN_URL ||
      'https://cursor.com/docs/cli/reference/authentication',
  },
  opencode: {
    install: process.env.EXPO_PUBLIC_OPENCODE_INSTALL_URL || 'https://opencode.ai/docs/',
    login: process.env.EXPO_PUBLIC_OPENCODE_LOGIN_URL || 'https://opencode.ai/docs/providers/',
  },
};

/**
 * Set for developers: one machine of the local service then counts as the computer that the app runs on.
 */
export const PLAYS_THIS_COMPUTER = process.env.EXPO_PUBLIC_PLAYS_THIS_COMPUTER === '1';

/** Tells builds of the same version apart; empty when the version is enough. */
export const DELIVERY_VERSION = process.env.EXPO_PUBLIC_DELIVERY_VERSION || '';

/** The number of over-the-air updates that this version has had; empty when there were none. */
export const OTA_VERSION_SUFFIX = process.env.EXPO_PUBLIC_OTA_VERSION_SUFFIX || '';

/** Version of the desktop host that a desktop bundle is made for. */
export const DESKTOP_VERSION = process.env.EXPO_PUBLIC_DESKTOP_VERSION || '';

function hostOf(url: string): string {
  try {
    return new URL(url).hostname;
  } catch {
    return '';
  }
}
