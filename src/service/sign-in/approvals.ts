import { changeAccount } from '@/service/http/httpClient';

/** With these requests, a signed-in phone gives access to another device whose code it has scanned. */

/** Signs in the device that shows this code. */
export async function confirmQrLogin(qrToken: string): Promise<void> {
  await changeAccount((send) => send('POST /auth/qr/confirm', {}, { qrToken }), {
    uncheckable: 'device_sign_in',
  });
}

/** Returns the name of the room that a browser wants to open. */
export function previewRoomAccess(roomId: string, token: string): Promise<{ roomName: string }> {
  return changeAccount(
    (send) => send('POST /room-browser/:roomId/qr/preview', { roomId }, { token }),
    'repeatable',
  );
}

export async function confirmRoomAccess(roomId: string, token: string): Promise<void> {
  const approval = { token, confirmed: true };
  await changeAccount(
    (send) => send('POST /room-browser/:roomId/qr/confirm', { roomId }, approval),
    { uncheckable: 'browser_access' },
  );
}
