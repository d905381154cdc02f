/*
 * Lets a person claim, rename, remove and share machines. A claim moves a machine from the
 * unpaired ones to the person's account. Sharing creates a grant whose token travels in an
 * invitation address; another person can preview it and then redeem it for access. Routes that
 * change a machine or its grants first go through machines.owned with the caller's id.
 */
import type { FastifyInstance } from 'fastify';
import { WEB_APP_URL } from '@/service/settings';
import { HttpError } from '../errors';
import type { ServiceState } from '../state/state';

/**
 * The path parameter of routes for one machine. Routes with a body add its type with &.
 */
interface ById {
  Params: { id: string };
}

export function machineRoutes(app: FastifyInstance, state: ServiceState): void {
  const { accounts, machines, signIns } = state;
  const userOf = (authorization?: string) => accounts.authenticate(authorization).account.user.id;

  app.get('/machines', ({ headers }) => ({
    machines: machines.visibleTo(userOf(headers.authorization)),
  }));

  app.get('/public/acp-agents', () => ({ agents: [] }));

  app.post<{ Body: { pairToken: string } }>('/machines/pair/claim', ({ headers, body }) => {
    const { account } = accounts.authenticate(headers.authorization);
    // The code may also belong to a computer on which a person wants to sign in.
    const waiting = signIns.computerOf(body.pairToken);
    // A sign-in that waits for this code goes first. It is only marked as approved, which the
    // computer's status route in auth.ts then reports, and the answer contains no machine.
    if (waiting) {
      waiting.approved = true;
      return {};
    }
    const machine = state.unpaired.get(body.pairToken);
    if (!machine) throw new HttpError(404, 'pair_token_invalid');
    // The code works once: the machine leaves the unpaired ones here, so a second claim with the
    // same code gives 404.
    state.unpaired.delete(body.pairToken);
    return { machine: state.addMachine(account, machine).record };
  });

  app.patch<ById & { Body: { name: string } }>('/machines/:id', ({ headers, params, body }) => {
    const machine = machines.owned(userOf(headers.authorization), params.id);
    // The record is replaced as a whole, so a record that was read earlier keeps the old name.
    machine.record = { ...machine.record, name: body.name };
    return {};
  });

  app.delete<ById>('/machines/:id', ({ headers, params }) => {
    // Called for its check alone; the result isn't used. It has to stand before the change, here
    // and in the routes for grants.
    machines.owned(userOf(headers.authorization), params.id);
    machines.remove(params.id);
    return {};
  });

  app.get<ById>('/machines/:id/grants', ({ headers, params }) => {
    machines.owned(userOf(headers.authorization), params.id);
    return { grants: machines.grantsOf(params.id) };
  });

  app.post<ById & { Body: { expiresAt?: string } }>(
    '/machines/:id/grants',
    ({ headers, params, body }) => {
      machines.owned(userOf(headers.authorization), params.id);
      // Without a date from the client, null is passed on as the expiry.
      const { id, token, expiresAt } = machines.share(params.id, body.expiresAt ?? null);
      // The invitation leads to the web app. If the request comes from a browser, the page that sent it
      // belongs to the web app.
      const webApp = headers.origin ?? WEB_APP_URL;
      // The owner gets both handles of a grant: its id, with which it can be revoked, and the
      // address with the token for the invited person. The token "t1" gives an address that ends
      // in /machine-invites/t1.
      return { grantId: id, inviteUrl: `${webApp}/machine-invites/${token}`, expiresAt };
    },
  );

  app.delete<{ Params: { id: string; grantId: string } }>(
    '/machines/:id/grants/:grantId',
    ({ headers, params }) => {
      machines.owned(userOf(headers.authorization), params.id);
      machines.revoke(params.id, params.grantId);
      return {};
    },
  );

  app.get<{ Params: { token: string } }>('/machines/grants/:token/preview', ({ params }) =>
    machines.preview(params.token),
  );

  app.post<{ Body: { shareToken: string } }>('/machines/grants/redeem', ({ headers, body }) => {
    const userId = userOf(headers.authorization);
    // A missing or empty token is refused here and doesn't reach redeem.
    if (!body.shareToken) throw new HttpError(400, 'machine_invite_not_found');
    return { machineId: machines.redeem(userId, body.shareToken) };
  });
}
