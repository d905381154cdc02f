/**
 * All requests that the app may send to a machine, and the names by which a desktop's native shell knows
 * them. Null if the shell doesn't support the request.
 */
const METHODS = {
  'fs.ls': 'machine.fs.list',
  'fs.read': 'machine.fs.read',
  'fs.rename': 'machine.fs.rename',
  'fs.write': 'machine.fs.write',
  'fs.archive.zip': 'machine.fs.archive',
  'fs.export.markdown-pdf': 'machine.fs.exportPdf',
  'fs.export.markdown-pdf.setup': 'machine.fs.exportPdfSetup',
  'fs.transfer.start': 'machine.transfer.start',
  'fs.transfer.chunk': 'machine.transfer.chunk',
  'fs.transfer.finish': 'machine.transfer.finish',
  'fs.transfer.abort': 'machine.transfer.abort',
  'project.fs.open': 'project.fs.open',
  'project.fs.list': 'project.fs.list',
  'project.fs.read': 'project.fs.read',
  'project.fs.close': 'project.fs.close',
  'upgrade.start': 'machine.upgrade.start',
  'upgrade.set-policy': 'machine.upgrade.setPolicy',
  'agents.refresh': 'machine.agents.refresh',
  'agent.auth.start': 'machine.agentAuth.start',
  'agent.external-sessions.list': 'machine.externalSessions.list',
  'agent.external-sessions.import': 'machine.externalSessions.import',
  'agent.permission.respond': 'machine.permission.respond',
  'agent.session-options.get': 'machine.sessionOptions.get',
  'agent.workspace.validate': 'machine.agentWorkspace.validate',
  'machine.remote-access.pause': 'machine.remoteAccess.pause',
  'models.refresh': 'machine.models.refresh',
  'session.refresh': 'machine.session.refresh',
  'room.agent.restart-managed': 'machine.managedSession.restart',
  'room.agent.bind-managed': null,
  'session.tool.detail': 'machine.sessionTool.detail',
  'chat.enqueue': 'machine.chat.enqueue',
  'chat.queue.get': 'machine.chat.queueGet',
  'chat.queue.edit': 'machine.chat.queueEdit',
  'chat.queue.delete': 'machine.chat.queueDelete',
  'chat.queue.promote': 'machine.chat.queuePromote',
  'chat.abort': 'machine.chat.abort',
  'session.message.status': 'machine.sessionMessage.status',
  'agent.capabilities.list': 'machine.agentCapabilities.list',
} as const;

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
