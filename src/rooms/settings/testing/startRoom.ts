import { onTestFinished, vi } from 'vitest';
import type { RoomJoinApplication } from '@/model/room/room';
import { useAuthStore } from '@/service/sign-in/authStore';
import { whileSameAccount } from '@/service/sign-in/whileSameAccount';
import { roomAccountClient } from '@/sync/account/clients/roomAccountClient';
import { startLocalService } from '../../../../local-service/server';

export const BEN = '+8613900000000';
export const REFUSED = { type: 'refuse', status: 500 } as const;

let url = '';

/** The service's address, for tests that mock `getServerUrl`. */
export const serviceUrl = () => url;

/** A service with the demo account's room "r", which has Ben as a member. The owner is signed in. */
export async function startRoom() {
  const service = await startLocalService();
  onTestFinished(() => service.close());
  const { control } = service;
  url = service.url;

  async function signIn(phone?: string) {
    const { token, refreshToken, user } = control.signIn(phone);
    await useAuthStore.getState().login(token, refreshToken, user);
    return user.id;
  }

  const ownerId = await signIn();
  control.addRoom(ownerId, { id: 'r', name: 'Atlas' });
  control.addRoomMember('r', control.addAccount(BEN, { id: 'ben', name: 'Ben' }).id);
  const ports = { ...roomAccountClient, isCurrent: whileSameAccount(), tell: vi.fn() };

  /** Adds a request by a new person to join the room. */
  function apply(name: string): RoomJoinApplication {
    const applicant = control.addAccount(`+86${name}`, { name });
    const id = control.requestToJoinRoom('r', applicant.id);
    return { id, applicant, createdAt: '', message: null };
  }

  return { control, ownerId, signIn, ports, apply };
}

/**
 * Holds back the answer to the next call. `given` resolves when the service has answered. `release`
 * passes the answer on.
 */
export function holdAnswer<Name extends string>(
  ports: Record<Name, (...args: never[]) => Promise<unknown>>,
  name: Name,
) {
  const call = ports[name];
  let release = () => {};
  const free = new Promise<void>((resolve) => {
    release = resolve;
  });
  const given = new Promise<void>((resolve) => {
    ports[name] = (...args) => {
      ports[name] = call;
      return call(...args).finally(() => {
        resolve();
        return free;
      });
    };
  });
  return { given, release };
}
