import { apiPath, jsonRequest } from '@/service/http/apiRequests';
import { authApi, changeAccount } from '@/service/http/httpClient';

/** With these requests, a signed-in phone gives access to another device whose code it has scanned. */

/** Signs in the device that shows this code. */
export async function confirmQrLogin(qrToken: string): Promise<void> {
  await changeAccount((send) => send('POST /auth/qr/confirm', {}, { qrToken }), {
    uncheckable: 'device_sign_in',
  });
}

/** Returns the name of the room that a browser wants to open. */
export function previewRoomAccess(roomId: string, token: string): Promise<{ roomName: string }> {
  return authApi(apiPath`/room-browser/${roomId}/qr/preview`, jsonRequest('POST', { token }));
}

export async function confirmRoomAccess(roomId: string, token: string): Promise<void> {
  const request = jsonRequest('POST', { token, confirmed: true });
  await authApi(apiPath`/room-browser/${roomId}/qr/confirm`, request);
}
