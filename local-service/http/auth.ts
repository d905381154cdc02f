/*
 * Serves sign-in, the person's own profile, their devices and the deletion of the account. Besides
 * the phone number with a code, there are two flows in which one device lets another in: a QR code
 * that a signed-in device confirms, and a computer's request that is marked as approved. Both keep
 * their progress in signIns, where the waiting side asks for it by id. The routes themselves store
 * nothing; accounts, pictures and open sign-ins live in the shared state.
 */
import type { FastifyInstance } from 'fastify';
import { HttpError } from '../errors';
import type { DeviceDescription } from '../state/accounts';
import type { ServiceState } from '../state/state';

/**
 * Used by the normal sign-in and by the approval of a computer. Both pass it to requireCode before
 * they act.
 */
interface PhoneCode {
  phone: string;
  code: string;
}

/** What our captcha script returns for a solved captcha. */
export const CAPTCHA_PROOF = { ticket: 'local-ticket', randstr: '@local' };

export function authRoutes(app: FastifyInstance, state: ServiceState): void {
  const { accounts, signIns } = state;

  // Just the captcha id depends on the state. The fixed null and false values tell clients that
  // sign-in with Google or Apple isn't set up.
  app.get('/auth/public-config', () => ({
    tencentCaptchaAppId: state.captchaAppId,
    googleWebClientId: null,
    googleIosClientId: null,
    googleAndroidClientId: null,
    appleEnabled: false,
    appleServiceId: null,
    appleBundleId: null,
  }));

  app.post<{ Body: { phone: string; ticket?: string; randstr?: string } }>(
    '/auth/send-code',
    ({ body }) => {
      // Needs +86 and exactly eleven digits. Ten digits, or spaces between them, give 400.
      if (!/^\+86\d{11}$/.test(body.phone)) throw new HttpError(400, 'phone_invalid');
      const solved = body.ticket === CAPTCHA_PROOF.ticket && body.randstr === CAPTCHA_PROOF.randstr;
      // A captcha is demanded only while the state has a captcha id. Both parts of the proof must
      // then match.
      if (state.captchaAppId && !solved) throw new HttpError(400, 'captcha_required');
      return {};
    },
  );

  app.post<{ Body: PhoneCode & DeviceDescription }>('/auth/verify-code', ({ body }) => {
    requireCode(body);
    // The body holds the device's description next to the phone number and code, so it is passed
    // on whole.
    return accounts.signIn(body.phone, body);
  });

  app.post<{ Body: { refreshToken: string } }>('/auth/refresh', ({ body }) =>
    accounts.refresh(body.refreshToken),
  );

  app.get('/auth/me', ({ headers }) => ({
    user: accounts.authenticate(headers.authorization).account.user,
  }));

  app.patch<{ Body: { name: string } }>('/auth/me', ({ headers, body }) => {
    const { account } = accounts.authenticate(headers.authorization);
    // The user is replaced by a new object, not changed in place, so whoever still holds the
    // previous object keeps the old values.
    account.user = { ...account.user, name: body.name, nameSetupRequired: false };
    return { user: account.user };
  });

  app.put<{ Body: Buffer }>('/auth/me/avatar', ({ headers, body }) => {
    const { account } = accounts.authenticate(headers.authorization);
    // Picture types have no parser of their own, so the catch-all parser in app.ts delivers the
    // body as bytes. The content type is handed over with them, because the avatar route needs one
    // to answer.
    const avatar = state.pictures.add(body, headers['content-type']);
    account.user = { ...account.user, avatar };
    return { avatar };
  });

  app.delete('/auth/me/avatar', ({ headers }) => {
    const { account } = accounts.authenticate(headers.authorization);
    account.user = { ...account.user, avatar: null };
    return {};
  });

  app.get<{ Params: { id: string } }>('/avatars/:id', ({ params }, reply) => {
    const { type, bytes } = state.pictures.get(params.id);
    return reply.type(type).send(bytes);
  });

  app.get('/auth/devices', ({ headers }) => {
    const { account, deviceId } = accounts.authenticate(headers.authorization);
    // Leaves out the installation id and marks the device whose token made this request.
    return account.devices.map(({ installationId: _, ...device }) => ({
      ...device,
      current: device.id === deviceId,
    }));
  });

  app.delete<{ Params: { id: string } }>('/auth/devices/:id', ({ headers, params }) => {
    const { account } = accounts.authenticate(headers.authorization);
    accounts.removeDevice(account, params.id);
    // Comes after the removal and names one device. The deletion of the account below gives no
    // device id.
    state.outbox.disconnect(4001, 'device_removed', account.user.id, params.id);
    return {};
  });

  app.delete('/auth/account', ({ headers }) => {
    const { account } = accounts.authenticate(headers.authorization);
    accounts.remove(account);
    state.outbox.disconnect(4001, 'account_deleted', account.user.id);
    return {};
  });

  app.patch<{ Body: { token: string; name: string } }>('/auth/nickname-setup', ({ body }) => {
    // The token alone stands for the person here; no authorization header is read. A token that
    // leads to no account gives 410.
    const account = accounts.byId(state.guests.redeemNicknameToken(body.token));
    if (!account) throw new HttpError(410, 'nickname_setup_expired');
    account.user = { ...account.user, name: body.name, nameSetupRequired: false };
    state.rooms.renamePerson(account.user.id, body.name);
    return {};
  });
  app.post('/devices/push-token', () => ({}));

  app.post<{ Body: DeviceDescription }>('/auth/qr/create', ({ body }) => ({
    qrId: signIns.createQr(body),
  }));

  // The waiting device asks here. Until the confirmation, signedIn is undefined and adds no
  // fields; afterwards the answer also contains the result of the sign-in.
  app.get<{ Params: { id: string } }>('/auth/qr/status/:id', ({ params }) => {
    const { status, signedIn } = signIns.qr(params.id);
    return { status, ...signedIn };
  });

  app.post<{ Body: { qrToken: string } }>('/auth/qr/confirm', ({ headers, body }) => {
    const { account } = accounts.authenticate(headers.authorization);
    const signIn = signIns.qr(body.qrToken);
    if (signIn.status === 'expired') throw new HttpError(410, 'qr_expired');
    // Signs in the device that was described when the QR code was created, not the one that sends
    // this request. The result waits in signIns until the status route hands it out.
    signIn.signedIn = accounts.signIn(account.user.phone ?? '', signIn.device);
    signIn.status = 'confirmed';
    return {};
  });

  const computer = '/auth/device-authorizations/:id';
  app.get<{ Params: { id: string } }>(`${computer}/public`, ({ params }) => {
    const { id, expired } = signIns.computer(params.id);
    return { id, expired };
  });

  app.post<{ Params: { id: string }; Body: PhoneCode }>(
    `${computer}/verify-phone`,
    ({ params, body }) => {
      const intent = signIns.computer(params.id);
      // Expiry is checked before the code, so an expired request gives 410 even if the code is
      // malformed as well.
      if (intent.expired) throw new HttpError(410, 'login_intent_expired');
      requireCode(body);
      intent.approved = true;
      return {};
    },
  );

  app.post<{ Params: { id: string } }>(`${computer}/qr`, ({ params }) => {
    // The id "a1" gives "a1-" followed by the current time in milliseconds. Earlier tokens of the
    // same computer stay in the set.
    const token = `${params.id}-${Date.now()}`;
    signIns.computer(params.id).tokens.add(token);
    return { token };
  });

  app.post<{ Params: { id: string } }>(`${computer}/qr-status`, ({ params }) => {
    const { approved, expired } = signIns.computer(params.id);
    // Approval wins over expiry: a request that was approved and has expired since is still
    // reported as approved.
    return { status: approved ? 'approved' : expired ? 'expired' : 'pending' };
  });
}

/** Accepts every code of four to six digits, because no text message is ever sent. */
export function requireCode({ phone, code }: PhoneCode): void {
  // The phone number is checked first. Of the codes, 1234 and 123456 pass, while 123 and 12a4 give
  // 400.
  if (!/^\+86\d{11}$/.test(phone)) throw new HttpError(400, 'phone_invalid');
  if (!/^\d{4,6}$/.test(code)) throw new HttpError(400, 'code_invalid');
}
