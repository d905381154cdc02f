/**
 * The error of a call to the desktop's _host_: the program around the window or, in a browser, the page
 * host (`desktop/host/`).
 */
export interface DesktopBridgeError {
  code: string;
  message: string;
  retryable: boolean;
  action?: string;
}

export type DesktopBridgeResult<Value = unknown> =
  { ok: true; value: Value } | { ok: false; error: DesktopBridgeError };

type Answer<Value = unknown> = Promise<DesktopBridgeResult<Value>>;

export interface DesktopSyncCommand {
  requestId: string;
  operation: string;
  args: unknown[];
}

export interface DesktopAccountRequest {
  requestId: string;
  operation: string;
  input: Record<string, unknown>;
}

export interface DesktopDataQuery {
  requestId: string;
  method: string;
  args: unknown[];
}

export interface DesktopSyncFacet {
  getState(): Answer;
  /** The event has not been validated. */
  subscribe(listener: (event: unknown) => void): () => void;
  command(command: DesktopSyncCommand): Answer;
}

/** The largest file that a host's dialog opens or saves. */
export const DESKTOP_FILE_MAX_BYTES = 100 * 1024 * 1024;

export interface DesktopFileItem {
  kind: 'file' | 'directory' | 'other';
  /** An id that only the host understands. */
  handle: string;
  name: string;
  size?: number;
}

export type DesktopFileChoice = { canceled: true } | { canceled: false; item: DesktopFileItem };

export interface DesktopFilesFacet {
  openFile(): Answer<DesktopFileChoice>;
  openDirectory?(): Answer<DesktopFileChoice>;
  adoptDroppedItem(item: unknown): Answer<DesktopFileChoice>;
  saveDialog(request: { suggestedName: string }): Answer<DesktopFileChoice>;
  read(request: { handle: string; offset: number; limitBytes: number }): Answer;
  write(request: { handle: string; dataBase64: string; offset: number; truncate: boolean }): Answer;
  /**
   * Called after the last part of the file was written. Missing in a host that writes each part directly
   * into the file.
   */
  finish?(request: { handle: string }): Answer<{ canShowInFolder: boolean }>;
  listDirectory?(request: { handle: string; cursor: number; limit: number }): Answer;
  showItemInFolder(request: { handle: string }): Answer;
  pickProjectDirectory?(): Answer;
}

export interface DesktopSessionFilesFacet {
  list(request: Record<string, unknown>): Answer;
  read(request: Record<string, unknown>): Answer;
  download(request: Record<string, unknown>): Answer;
  reveal(request: Record<string, unknown>): Answer;
}

/**
 * The object that the desktop's host puts on the window. Its members are called _facets_. A facet may be
 * missing or incomplete.
 */
export interface DesktopHostBridge {
  sync: DesktopSyncFacet;
  account: { execute(request: DesktopAccountRequest): Answer };
  data: { query(query: DesktopDataQuery): Answer };
  files: DesktopFilesFacet;
  sessionFiles: DesktopSessionFilesFacet;
  app: { getLatestCliVersion(): Answer<{ version: string }> };
  clipboard: { writeText(text: string): Promise<unknown> };
  auth: { restore(): Promise<unknown> };
  control: DesktopControlBridge;
}

/** The state of the daemon on this computer. */
export interface DesktopControlStatus {
  machineId?: string;
  running: boolean;
  paired: boolean;
  /** If true, the daemon counts as stopped, even if `running` is true as well. */
  stale: boolean;
  remoteAccessDisabled: boolean;
  error?: string;
  launcher: 'desktop-managed' | 'global-cli' | 'unknown';
  cliVersion?: string;
}

export interface DesktopControlState {
  status: DesktopControlStatus | null;
  appVersion: string;
  /** The kind is "missing" if no daemon is installed on this computer. */
  connectorSource: { kind: string } | null;
  setupRunning: boolean;
  setupLog: unknown[];
  setupState?: unknown;
}

export type DesktopDaemonAnswer = Pick<
  DesktopControlStatus,
  'running' | 'stale' | 'remoteAccessDisabled' | 'error'
>;

export interface DesktopUpdateState {
  status:
    | 'idle'
    | 'checking'
    | 'not-available'
    | 'available'
    | 'downloading'
    | 'downloaded'
    | 'error';
  version?: string;
  /** How much has been downloaded, 0 to 100. */
  percent?: number;
  currentVersion: string;
  message?: string;
}

export interface DesktopUpdatesFacet {
  getState(): Answer<DesktopUpdateState>;
  check(): Answer<DesktopUpdateState>;
  download(): Answer<DesktopUpdateState>;
  installNow(): Answer;
  installOnQuit(): Answer;
  subscribe(listener: (event: { value: DesktopUpdateState }) => void): () => void;
}

export interface DesktopNotification {
  kind: 'agent.attention' | 'session.completed' | 'room.message';
  title: string;
  body: string;
  target: { kind: 'session' | 'room'; id: string };
}

export type DesktopHostCommand = 'open-settings' | 'toggle-sidebar';

export interface DesktopControlBridge {
  getState(): Promise<DesktopControlState>;
  onStateChange?(listener: (state: DesktopControlState) => void): () => void;
  onSetupEvent?(listener: (event: { type: string }) => void): () => void;
  startDaemon(): Promise<DesktopDaemonAnswer>;
  stopDaemon(): Promise<DesktopDaemonAnswer>;
  openLog?(): Promise<unknown>;
  app?: {
    subscribeCommands?(listener: (event: { command: DesktopHostCommand }) => void): () => void;
    openExternal?(request: { url: string }): Promise<{ ok: boolean }>;
  };
  clipboard?: { writeText(text: string): Promise<unknown> };
  notifications?: { show?(notification: DesktopNotification): Promise<unknown> };
  updates?: DesktopUpdatesFacet;
}

const host = () =>
  (globalThis as { vantorelDesktop?: Partial<DesktopHostBridge> | null }).vantorelDesktop;

/**
 * Returns a facet of the host, or null if one of the given members is missing. The host can appear later,
 * so call this each time, and don't keep the result.
 */
export function getDesktopFacet<Name extends keyof DesktopHostBridge>(
  name: Name,
  members: readonly (keyof DesktopHostBridge[Name])[],
): DesktopHostBridge[Name] | null {
  const facet: DesktopHostBridge[Name] | undefined = host()?.[name];
  return facet && members.every((member) => typeof facet[member] === 'function') ? facet : null;
}

/** The facet for this computer itself. Check its optional members before using them. */
export const getDesktopControlBridge = (): DesktopControlBridge | null => host()?.control ?? null;

export function getDesktopControlAvailability(): {
  available: boolean;
  bridge: DesktopControlBridge | null;
} {
  const bridge = getDesktopControlBridge();
  return { available: bridge !== null, bridge };
}
