/** Removes the router's group "(main)" and trailing slashes. */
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

/** Returns "s1" for the folder "chat" and the path "/chat/s1", and null for a path in another folder. */
function idInFolder(folder: string, path: string): string | null {
  const [, parent, id] = normalizeDesktopPathname(path).split(/[/?#]/);
  if (parent !== folder || !id) return null;
  try {
    return decodeURIComponent(id);
  } catch {
    return id;
  }
}

export const sessionIdOfPath = (path: string): string | null => idInFolder('chat', path);

/** Whether a path shows a chat or a room's conversation. */
export const isConversationPath = (path: string): boolean =>
  sessionIdOfPath(path) !== null || normalizeDesktopPathname(path) === '/room-workspace';

export const agentIdOfPath = (path: string): string | null => idInFolder('agents', path);

interface PageRule {
  /** The query parameters that may be stored. All others are removed. */
  allows?: string[];
  needs?: string[];
}

const ofMachine: PageRule = { allows: ['machineId'], needs: ['machineId'] };
const ofRoom: PageRule = { allows: ['roomId'], needs: ['roomId'] };

/** The pages that the next start may reopen. Pages that edit, invite or sign in are not among them. */
const fixedPages = new Map<string, PageRule>([
  ['/', {}],
  ['/agents', {}],
  ['/machines', {}],
  ['/spaces', {}],
  ['/project', { allows: ['machineId', 'workDir'], needs: ['machineId', 'workDir'] }],
  ['/machine-agents', ofMachine],
  ['/machine-sharing', ofMachine],
  [
    '/room-workspace',
    { allows: ['roomId', 'agentSessionId', 'scopedAgentSessionId'], needs: ['roomId'] },
  ],
  ['/spaces/details', ofRoom],
  ['/spaces/members', ofRoom],
  ['/spaces/browser-sessions', ofRoom],
]);

const IDENTIFIER = /^(?!\.\.?$)[\w.~-]{1,191}$/;
const PAGE_WITH_ID = /^\/(chat|machine|agents)\/([^/]+)$/;
/** Names of pages that must not be reopened. A path with such a name in place of an id is rejected. */
const SENSITIVE_NAMES = new Set(
  (
    'account-security auth authorize desktop invite invites join landing login machine-invites ' +
    'pair pairing privacy profile room-join scan support'
  ).split(' '),
);

function ruleOf(path: string): PageRule | null {
  const [, kind, id = ''] = PAGE_WITH_ID.exec(path) ?? [];
  if (!kind) return fixedPages.get(path) ?? null;
  if (!IDENTIFIER.test(id) || SENSITIVE_NAMES.has(id.toLowerCase())) return null;
  if (kind !== 'agents') return {};
  return id === 'new' ? null : { allows: ['contextRoomId'] };
}

/** Returns the part of an address that may be stored, or null if the page must not be reopened. */
export function sanitizeDesktopRecoveryHref(href: string | null | undefined): string | null {
  const trimmed = href?.trim() ?? '';
  if (!trimmed.startsWith('/') || trimmed.startsWith('//') || trimmed.length > 4096) return null;
  const [, rawPath = '', query = ''] = /^([^?#]*)(?:\?([^#]*))?/.exec(trimmed) ?? [];
  const path = normalizeDesktopPathname(rawPath);
  const rule = ruleOf(path);
  if (!rule) return null;

  const allowed = new URLSearchParams();
  for (const [name, value] of new URLSearchParams(query)) {
    if (!rule.allows?.includes(name)) continue;
    if (value.length > 2048 || /[\0-\x1f\x7f]/.test(value)) continue;
    if (allowed.has(name) || (name !== 'workDir' && !IDENTIFIER.test(value))) return null;
    allowed.set(name, value);
  }
  if (rule.needs?.some((name) => !allowed.get(name))) return null;
  return allowed.size ? `${path}?${allowed}` : path;
}

export const resolveDesktopRecoveryHref = (
  primary: string | null | undefined,
  fallback: string | null | undefined,
): string | null => sanitizeDesktopRecoveryHref(primary) ?? sanitizeDesktopRecoveryHref(fallback);

export type DesktopDraftReference =
  { kind: 'session'; sessionId: string; roomId?: string } | { kind: 'room'; roomId: string };

/** The conversations that are open at a sanitized address. Each can have a draft. */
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

export const showsSession = (href: string | null, sessionId: string): boolean =>
  !!href &&
  getDesktopDraftReferences(href).some(
    (reference) => reference.kind === 'session' && reference.sessionId === sessionId,
  );
