import { randomUUID } from 'node:crypto';
import type { AuthUser } from '@/model/account/authUser';
import { HttpError } from '../errors';

export interface DeviceDescription {
  platform?: string;
  deviceName?: string;
  installationId?: string;
}

interface Device {
  id: string;
  installationId: string | undefined;
  platform: string;
  name: string;
  lastActiveAt: string;
}

export interface Account {
  user: AuthUser;
  devices: Device[];
}

/** The account and device to which a token belongs. */
export interface Credential {
  account: Account;
  deviceId: string;
}

export interface SignedIn {
  token: string;
  refreshToken: string;
  user: AuthUser;
}

/** People, their devices and their tokens. */
export class Accounts {
  /** Whether the next person to sign in has to choose a nickname. */
  nicknameRequired = false;
  /** Whether a refresh token works only once. */
  retiresRefreshTokens = false;
  private readonly accounts = new Map<string, Account>();
  private readonly accessTokens = new Map<string, Credential>();
  private readonly refreshTokens = new Map<string, Credential>();

  add(phone: string, user: Partial<AuthUser> = {}): Account {
    const account: Account = {
      user: { id: `user_${randomUUID()}`, name: '', phone, avatar: null, ...user },
      devices: [],
    };
    this.accounts.set(phone, account);
    return account;
  }

  byId(id: string): Account | undefined {
    return [...this.accounts.values()].find(({ user }) => user.id === id);
  }

  /** Returns the account of a phone number. For a new number, an account is created. */
  ofPhone(phone: string): Account {
    const account =
      this.accounts.get(phone) ??
      this.add(phone, { name: `用户${phone.slice(-4)}`, nameSetupRequired: true });
    if (this.nicknameRequired) {
      account.user = { ...account.user, nameSetupRequired: true };
      this.nicknameRequired = false;
    }
    return account;
  }

  signIn(phone: string, description: DeviceDescription = {}): SignedIn {
    const account = this.ofPhone(phone);
    const { installationId } = description;
    let device = account.devices.find(
      (known) => installationId && known.installationId === installationId,
    );
    if (!device) {
      device = {
        id: `device_${randomUUID()}`,
        installationId,
        platform: description.platform ?? 'android',
        name: description.deviceName ?? 'Android App',
        lastActiveAt: '',
      };
      account.devices.push(device);
    }
    device.lastActiveAt = new Date().toISOString();
    return this.issue({ account, deviceId: device.id });
  }

  /**
   * The old refresh token stays valid, because the new one may get lost on its way. If the service
   * `retiresRefreshTokens`, a person whose new token was lost has to sign in again.
   */
  refresh(refreshToken: string): SignedIn {
    const credential = this.refreshTokens.get(refreshToken);
    if (!credential) throw new HttpError(401, 'refresh_token_invalid');
    if (this.retiresRefreshTokens) this.refreshTokens.delete(refreshToken);
    return this.issue(credential);
  }

  authenticate(authorization: string | undefined): Credential {
    const credential = this.accessTokens.get(authorization?.replace(/^Bearer /, '') ?? '');
    if (!credential) throw new HttpError(401, 'unauthorized');
    return credential;
  }

  expireAccessTokens(only?: string): void {
    if (only) this.accessTokens.delete(only);
    else this.accessTokens.clear();
  }

  revokeRefreshTokens(): void {
    this.refreshTokens.clear();
  }

  removeDevice(account: Account, deviceId: string): void {
    account.devices = account.devices.filter(({ id }) => id !== deviceId);
    this.revoke((credential) => credential.deviceId === deviceId);
  }

  remove(account: Account): void {
    this.accounts.delete(account.user.phone ?? '');
    this.revoke((credential) => credential.account === account);
  }

  private issue(credential: Credential): SignedIn {
    const token = `access_${randomUUID()}`;
    const refreshToken = `refresh_${randomUUID()}`;
    this.accessTokens.set(token, credential);
    this.refreshTokens.set(refreshToken, credential);
    return { token, refreshToken, user: credential.account.user };
  }

  private revoke(matches: (credential: Credential) => boolean): void {
    for (const tokens of [this.accessTokens, this.refreshTokens]) {
      for (const [token, credential] of tokens) if (matches(credential)) tokens.delete(token);
    }
  }
}
