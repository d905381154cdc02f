/*
 * Turns the name of a changing request, such as "PATCH /rooms/:roomId", into a call with a method
 * and a filled path. The list of names also supplies the types: `ServiceChange` is the union of
 * its entries, and `IdsIn` derives from a name the ids that the caller has to give. So an unlisted
 * name or a forgotten id is already a type error. `changesThrough` binds all this to an `ApiCall`,
 * which does the sending.
 */
import type { ApiCall, ApiRequest } from '@/service/http/apiCall';

/**
 * All requests that are not plain reading. Each has its scene in `changes.test.ts`, which loses, delays and
 * repeats its answer.
 */
const SERVICE_CHANGES = [
  'POST /auth/send-code',
  'POST /auth/verify-code',
  'POST /auth/qr/create',
  'POST /auth/qr/confirm',
  'POST /auth/device-authorizations/:intentId/verify-phone',
  'POST /auth/device-authorizations/:intentId/qr',
  'POST /auth/device-authorizations/:intentId/qr-status',
  'PATCH /auth/me',
  'PUT /auth/me/avatar',
  'DELETE /auth/me/avatar',
  'DELETE /auth/devices/:deviceId',
  'DELETE /auth/account',
  'PATCH /auth/nickname-setup',
  'POST /devices/push-token',

  'POST /machines/pair/claim',
  'PATCH /machines/:machineId',
  'DELETE /machines/:machineId',
  'POST /machines/:machineId/grants',
  'DELETE /machines/:machineId/grants/:grantId',
  'POST /machines/grants/redeem',

  'POST /projects',
  'PATCH /projects/:projectId/defaults',
  'DELETE /projects/:projectId',
  'POST /projects/:projectId/sessions/prune-oldest',
  'POST /sessions/local/:sessionId',
  'PATCH /sessions/:sessionId',
  'PATCH /sessions/:sessionId/user-state',
  'DELETE /sessions/:sessionId',
  'POST /schedules',
  'POST /voice/finalize-text',
  'POST /voice/draft',

  'POST /agents',
  'PATCH /agents/:agentId',
  'DELETE /agents/:agentId',
  'PUT /agents/:agentId/avatar',
  'DELETE /agents/:agentId/avatar',
  'POST /agents/:agentId/recover',
  'POST /agents/:agentId/sessions',
  'POST /agents/configure-draft',

  'POST /rooms',
  'PATCH /rooms/:roomId',
  'DELETE /rooms/:roomId',
  'POST /rooms/:roomId/leave',
  'DELETE /rooms/:roomId/record',
  'PATCH /rooms/:roomId/preferences',
  'DELETE /rooms/:roomId/members/:membershipId',
  'PATCH /rooms/:roomId/members/:membershipId/agent-mode',
  'POST /rooms/:roomId/join-requests/:requestId/review',
  'POST /rooms/:roomId/join-requests/:requestId/cancel',
  'POST /rooms/:roomId/invite-link/reset',
  'DELETE /rooms/:roomId/browser-sessions/:browserSessionId',
  'POST /rooms/:roomId/messages',
  'POST /rooms/:roomId/read-state',
  'POST /rooms/:roomId/attachments/init',
  'POST /rooms/:roomId/attachments/:attachmentId/complete',
  'POST /room-invites/native/exchange',
  'POST /room-invites/native/join',
  'POST /room-invites/scoped/join',
  'POST /room-invites/scoped/verify-phone',
  'POST /room-invites/scoped/verify-phone-and-join',
  'POST /room-browser/:roomId/qr/preview',
  'POST /room-browser/:roomId/qr/confirm',
  'POST /room-browser/:roomId/qr/create',
  'POST /room-browser/:roomId/scoped/verify-phone',
  'POST /room-browser/messages',
  'POST /room-browser/read-state',
  'POST /room-browser/attachments/init',
  'POST /room-browser/attachments/:attachmentId/complete',
  'POST /room-browser/logout',
] as const;

/**
 * This relies on the `as const` above. Without it the type would be plain `string`, and neither
 * names nor ids would be checked.
 */
export type ServiceChange = (typeof SERVICE_CHANGES)[number];

/** The names of the ids in a path: "roomId" in "/rooms/:roomId". */
type IdsIn<Path> = Path extends `${string}:${infer Id}/${infer Rest}`
  ? Id | IdsIn<`/${Rest}`>
  : Path extends `${string}:${infer Id}`
    ? Id
    : never;

/** Sends a changing request, and returns the parsed JSON of the answer. `body` is sent as JSON. */
export type SendChange = <Name extends ServiceChange, Answer = unknown>(
  name: Name,
  ids: Record<IdsIn<Name>, string>,
  body?: unknown,
  request?: Omit<ApiRequest, 'method'>,
) => Promise<Answer>;

/** Each id is encoded, so that a "/" in it does not change the path. */
export const changesThrough =
  (call: ApiCall): SendChange =>
  (name, ids, body, request) => {
    // The single space in a name separates method and path, so a new entry must have exactly one.
    const [method, path = ''] = name.split(' ');
    // `IdsIn<Name>` is not resolved inside this generic function, so the ids are widened to allow
    // a lookup by any string.
    const values = ids as Record<string, string>;
    // With the ids "r1" and "a/b", "/rooms/:roomId/members/:membershipId" becomes
    // "/rooms/r1/members/a%2Fb". Use only letters, digits and underscores in the name of an id:
    // this pattern stops at any other character, while `IdsIn` reads on to the next "/".
    const filled = path.replace(/:(\w+)/g, (_, id) => encodeURIComponent(values[id] ?? ''));
    // Only an undefined `body` is left out; `null` is sent as the text "null". `request` comes
    // last, so its fields win over those set here, but its type excludes `method`.
    return call(filled, {
      method,
      ...(body !== undefined && { body: JSON.stringify(body) }),
      ...request,
    });
  };
