/**
 * The requests that may be lost or repeated without harm, and the names by which a desktop's native shell knows
 * them. Most of them only read. Some make a file for a download, or send a part of an upload: the uploaded file
 * appears only with "fs.transfer.finish".
 */
const READS = {
  'fs.ls': 'machine.fs.list',
  'fs.read': 'machine.fs.read',
  'fs.archive.zip': 'machine.fs.archive',
  'fs.export.markdown-pdf': 'machine.fs.exportPdf',
  'fs.transfer.start': 'machine.transfer.start',
  'fs.transfer.chunk': 'machine.transfer.chunk',
  'fs.transfer.abort': 'machine.transfer.abort',
  'project.fs.open': 'project.fs.open',
  'project.fs.list': 'project.fs.list',
  'project.fs.read': 'project.fs.read',
  'project.fs.close': 'project.fs.close',
  'agents.refresh': 'machine.agents.refresh',
  'agent.external-sessions.list': 'machine.externalSessions.list',
  'agent.session-options.get': 'machine.sessionOptions.get',
  'agent.workspace.validate': 'machine.agentWorkspace.validate',
  'models.refresh': 'machine.models.refresh',
  'session.refresh': 'machine.session.refresh',
  'session.tool.detail': 'machine.sessionTool.detail',
  'chat.queue.get': 'machine.chat.queueGet',
  'session.message.status': 'machine.sessionMessage.status',
  'agent.capabilities.list': 'machine.agentCapabilities.list',
} as const;

/** The requests that change something. They are sent by `changeMachine`, which asks for a proof. */
const CHANGES = {
  'fs.rename': 'machine.fs.rename',
  'fs.write': 'machine.fs.write',
  'fs.export.markdown-pdf.setup': 'machine.fs.exportPdfSetup',
  'fs.transfer.finish': 'machine.transfer.finish',
  'upgrade.start': 'machine.upgrade.start',
  'upgrade.set-policy': 'machine.upgrade.setPolicy',
  'agent.auth.start': 'machine.agentAuth.start',
  'agent.external-sessions.import': 'machine.externalSessions.import',
  'agent.permission.respond': 'machine.permission.respond',
  'machine.remote-access.pause': 'machine.remoteAccess.pause',
  'room.agent.restart-managed': 'machine.managedSession.restart',
  'room.agent.bind-managed': null,
  'chat.enqueue': 'machine.chat.enqueue',
  'chat.queue.edit': 'machine.chat.queueEdit',
  'chat.queue.delete': 'machine.chat.queueDelete',
  'chat.queue.promote': 'machine.chat.queuePromote',
  'chat.abort': 'machine.chat.abort',
} as const;

/** All requests that the app may send to a machine. Null if a native shell doesn't support the request. */
const METHODS = { ...READS, ...CHANGES };

export type MachineRead = keyof typeof READS;
export type MachineChange = keyof typeof CHANGES;
export type AccountMachineRequestMethod = keyof typeof METHODS;

export const ACCOUNT_MACHINE_REQUEST_METHODS = Object.keys(
  METHODS,
) as readonly AccountMachineRequestMethod[];

export const DESKTOP_ACCOUNT_MACHINE_REQUEST_METHODS: readonly AccountMachineRequestMethod[] =
  ACCOUNT_MACHINE_REQUEST_METHODS.filter((method) => METHODS[method] !== null);

export const ACCOUNT_MACHINE_OPERATION_BY_METHOD: Readonly<
  Partial<Record<AccountMachineRequestMethod, string>>
> = Object.fromEntries(
  DESKTOP_ACCOUNT_MACHINE_REQUEST_METHODS.map((method) => [method, METHODS[method]]),
);

export const isAccountMachineRequestMethod = (
  method: string,
): method is AccountMachineRequestMethod => Object.hasOwn(METHODS, method);

export const isMachineRead = (method: AccountMachineRequestMethod): method is MachineRead =>
  Object.hasOwn(READS, method);
