import { afterEach, expect, test, vi } from 'vitest';
import { openRelaySocket } from './relaySocket';

afterEach(() => vi.unstubAllGlobals());

test('a socket that is closed before it was open does not stay open', () => {
  /** Behaves like a socket on Android, where `close` has no effect until the socket is open. */
  class PhoneSocket {
    static made: PhoneSocket[] = [];
    isOpen = false;
    onopen?: () => void;
    constructor() {
      PhoneSocket.made.push(this);
    }
    open() {
      this.isOpen = true;
      this.onopen?.();
    }
    close() {
      this.isOpen = false;
    }
  }
  vi.stubGlobal('WebSocket', PhoneSocket);
  const opened = vi.fn();
  openRelaySocket('wss://relay.example', { opened, message: vi.fn(), closed: vi.fn() }).close();
  PhoneSocket.made[0]?.open();
  expect(PhoneSocket.made[0]?.isOpen).toBe(false);
  expect(opened).not.toHaveBeenCalled();
});
