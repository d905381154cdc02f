import type { engineRuntime } from '@/sync/account/engineRuntime';

export type { MachineRequestOptions, RequestMachine } from '@/sync/account/engineRuntime';

/** Everything that screens do with the account's sessions, projects and machines. */
export type AccountRuntime = typeof engineRuntime;

/** Answers in a guest's browser, which has no account and no connection to machines. All other calls fail. */
const withoutAccount: Partial<AccountRuntime> = {
  forgetAccount: async () => {},
  getConnectivitySnapshot: () => null,
  subscribeConnectivity: () => () => {},
};

let current = withoutAccount;

/**
 * Sets the object to which `accountRuntime` forwards its calls. On the phone this is `engineRuntime`, and on
 * the desktop an object that asks the program around the window. Call this before any screen is mounted.
 */
export function serveAccountBy(runtime: AccountRuntime): void {
  current = runtime;
}

type Method = (...args: unknown[]) => unknown;

function forward<Name extends keyof AccountRuntime>(name: Name): AccountRuntime[Name] {
  const call: Method = (...args) => {
    const method = current[name] as Method | undefined;
    if (!method) throw new Error('Account sync is unavailable');
    return method(...args);
  };
  return call as AccountRuntime[Name];
}

/** Screens use the account only through this object. They don't know which process answers. */
export const accountRuntime: AccountRuntime = {
  loadProjectSessions: forward('loadProjectSessions'),
  persistSession: forward('persistSession'),
  deleteSession: forward('deleteSession'),
  renameSession: forward('renameSession'),
  changeSessionModel: forward('changeSessionModel'),
  updateSessionUserState: forward('updateSessionUserState'),
  markSessionRead: forward('markSessionRead'),
  readActivity: forward('readActivity'),
  deleteProject: forward('deleteProject'),
  persistProject: forward('persistProject'),
  reloadLists: forward('reloadLists'),
  forgetAccount: forward('forgetAccount'),
  reconnect: forward('reconnect'),
  observeMachine: forward('observeMachine'),
  unobserveMachine: forward('unobserveMachine'),
  requestMachine: forward('requestMachine'),
  changeMachine: forward('changeMachine'),
  followMachine: forward('followMachine'),
  getConnectivitySnapshot: forward('getConnectivitySnapshot'),
  subscribeConnectivity: forward('subscribeConnectivity'),
};
