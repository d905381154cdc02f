export type WorkerEventKind =
  'created' | 'progress' | 'message' | 'completed' | 'failed' | 'stopped';

/**
 * A manager's report about a worker begins with one of these words, the same in every language:
 * "[Agent 完成 · title](vantorel://session/sess_worker_…) text".
 */
export const WORKER_EVENTS: ReadonlyMap<string, WorkerEventKind> = new Map([
  ['创建 Agent', 'created'],
  ['Agent 执行中', 'progress'],
  ['进展更新', 'progress'],
  ['发送消息', 'message'],
  ['Agent 完成', 'completed'],
  ['Agent 失败', 'failed'],
  ['停止 Agent', 'stopped'],
  ['Agent 已停止', 'stopped'],
]);
