/** Removes the router's group "(main)" and slashes at the end. */
export function normalizeDesktopPathname(path: string): string {
  const inGroup = path.replace(/^\/\(main\)(?=\/|$)/, '') || '/';
  return inGroup.length > 1 ? inGroup.replace(/\/+$/, '') || '/' : inGroup;
}

/** The settings and their sub-pages, which are not part of the workspace. */
const SETTINGS_PAGES = new Set(['/profile', '/general-settings', '/chat-font-size']);

export const isDesktopSettingsPathname = (path: string): boolean =>
  SETTINGS_PAGES.has(normalizeDesktopPathname(path));

export const isDesktopWorkspaceRoot = (path: string): boolean =>
  normalizeDesktopPathname(path) === '/';

/** The id that follows the folder. Compare it whole: "/chat/s10" does not show the session "s1". */
function idBelow(folder: string, path: string): string | null {
  const [, parent, id] = normalizeDesktopPathname(path).split(/[/?#]/);
  if (parent !== folder || !id) return null;
  try {
    return decodeURIComponent(id);
  } catch {
    return id;
  }
}

/** The session whose chat a path shows. */
export const sessionIdOfPath = (path: string): string | null => idBelow('chat', path);

/** Whether a path shows a chat or a room's conversation. */
export const isConversationPath = (path: string): boolean =>
  sessionIdOfPath(path) !== null || normalizeDesktopPathname(path) === '/room-workspace';

/** The agent whose page a path shows. */
export const agentIdOfPath = (path: string): string | null => idBelow('agents', path);

interface PageRule {
  /** All other parameters are dropped. */
  keeps?: string[];
  needs?: string[];
}

const ofMachine: PageRule = { keeps: ['machineId'], needs: ['machineId'] };
const ofRoom: PageRule = { keeps: ['roomId'], needs: ['roomId'] };

/** The pages that a start may reopen. Pages that edit, invite or sign in are left out. */
const fixedPages = new Map<string, PageRule>([
  ['/', {}],
  ['/agents', {}],
  ['/machines', {}],
  ['/spaces', {}],
  ['/project', { keeps: ['machineId', 'workDir'], needs: ['machineId', 'workDir'] }],
  ['/machine-agents', ofMachine],
  ['/machine-sharing', ofMachine],
  [
    '/room-workspace',
    { keeps: ['roomId', 'agentSessionId', 'scopedAgentSessionId'], needs: ['roomId'] },
  ],
  ['/spaces/details', ofRoom],
  ['/spaces/members', ofRoom],
  ['/spaces/browser-sessions', ofRoom],
]);

const IDENTIFIER = /^(?!\.\.?$)[\w.~-]{1,191}$/;
const PAGE_OF_ONE = /^\/(chat|machine|agents)\/([^/]+)$/;
/** Names of pages that must not be reopened. A path with such a name in place of an id is refused. */
const SENSITIVE_NAMES = new Set(
  (
    'account-security auth authorize desktop invite invites join landing login machine-invites ' +
    'pair pairing privacy profile room-join scan support'
  ).split(' '),
);

function ruleOf(path: string): PageRule | null {
  const [, kind, id = ''] = PAGE_OF_ONE.exec(path) ?? [];
  if (!kind) return fixedPages.get(path) ?? null;
  if (!IDENTIFIER.test(id) || SENSITIVE_NAMES.has(id.toLowerCase())) return null;
  if (kind !== 'agents') return {};
  return id === 'new' ? null : { keeps: ['contextRoomId'] };
}

/** The part of an address that may be stored and reopened. Null if the page must not be reopened. */
export function sanitizeDesktopRecoveryHref(href: string | null | undefined): string | null {
  const trimmed = href?.trim() ?? '';
  if (!trimmed.startsWith('/') || trimmed.startsWith('//') || trimmed.length > 4096) return null;
  const [, rawPath = '', query = ''] = /^([^?#]*)(?:\?([^#]*))?/.exec(trimmed) ?? [];
  const path = normalizeDesktopPathname(rawPath);
  const rule = ruleOf(path);
  if (!rule) return null;

  const kept = new URLSearchParams();
  for (const [name, value] of new URLSearchParams(query)) {
    if (!rule.keeps?.includes(name)) continue;
    if (value.length > 2048 || /[\0-\x1f\x7f]/.test(value)) continue;
    if (kept.has(name) || (name !== 'workDir' && !IDENTIFIER.test(value))) return null;
    kept.set(name, value);
  }
  if (rule.needs?.some((name) => !kept.get(name))) return null;
  return kept.size ? `${path}?${kept}` : path;
}

export const resolveDesktopRecoveryHref = (
  primary: string | null | undefined,
  fallback: string | null | undefined,
): string | null => sanitizeDesktopRecoveryHref(primary) ?? sanitizeDesktopRecoveryHref(fallback);

export type DesktopDraftReference =
  { kind: 'session'; sessionId: string; roomId?: string } | { kind: 'room'; roomId: string };

/** The conversations, with their drafts, that are open at a sanitized address. */
export function getDesktopDraftReferences(href: string): DesktopDraftReference[] {
  const chat = sessionIdOfPath(href);
  if (chat) return [{ kind: 'session', sessionId: chat }];
  const [path, query] = href.split('?');
  const parameters = new URLSearchParams(query);
  const roomId = parameters.get('roomId');
  if (path !== '/room-workspace' || !roomId) return [];
  const sessionId = parameters.get('agentSessionId') ?? parameters.get('scopedAgentSessionId');
  return [
    { kind: 'room', roomId },
    ...(sessionId ? [{ kind: 'session' as const, sessionId, roomId }] : []),
  ];
}

/** Whether the session is open at the address. */
export const namesSession = (href: string | null, sessionId: string): boolean =>
  !!href &&
  getDesktopDraftReferences(href).some(
    (reference) => reference.kind === 'session' && reference.sessionId === sessionId,
  );
