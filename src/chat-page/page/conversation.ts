import type { ChatWebViewMessage, ChatWebViewRun } from '@/chat-page/channel';
import { reportedWorkerId } from '@/chat-page/page/message/messageText';
import type { ConversationState } from '@/chat-page/page/message/rendering';
import type { RunPhase } from '@/model/session/session';

/** The page's own copy of the conversation. */
export class Conversation implements ConversationState {
  private messages: ChatWebViewMessage[] = [];
  private byId = new Map<string, ChatWebViewMessage>();
  private versions = new WeakMap<ChatWebViewMessage, number>();
  private lastVersion = 0;
  private runPhase: RunPhase = 'idle';
  private runId?: string;
  /** The id of the last message before the current run. Undefined if it is unknown. */
  private lastBeforeRun?: string;
  private activeToolCallCount?: number;
  /** The ids of the workers that wait for the person. */
  private waitingWorkers: readonly string[] = [];
  /** The newest report on each of them. */
  private waitingReports: ReadonlySet<ChatWebViewMessage> = new Set();

  getMessages = (): readonly ChatWebViewMessage[] => this.messages;
  getRunPhase = () => this.runPhase;
  getActiveToolCallCount = () => this.activeToolCallCount;
  isWaitingReport = (message: ChatWebViewMessage) => this.waitingReports.has(message);

  /**
   * Whether the last turn on the page is still running. A run may be reported before the user's message
   * that started it has arrived. Until then, the last turn on the page is the previous one, which is
   * finished and stays folded.
   */
  isTurnOpen = () => this.runPhase !== 'idle' && this.messages.at(-1)?.id !== this.lastBeforeRun;

  find = (id: string | undefined) => this.byId.get(id ?? '');

  /** A number that changes with the message. If it is the same, the message's HTML is still valid. */
  versionOf = (message: ChatWebViewMessage): number =>
    this.versions.get(message) ?? this.markChanged(message);

  markChanged(message: ChatWebViewMessage): number {
    this.versions.set(message, ++this.lastVersion);
    return this.lastVersion;
  }

  setRun({ runPhase, runId, activeToolCallCount = 0 }: ChatWebViewRun): void {
    // A run of which nothing was heard for minutes counts as over. If it goes on, its messages are already on
    // the page.
    const goesOn = runId !== undefined && runId === this.runId;
    // Only in its first phase, "thinking", a run is sure to have no messages on the page yet.
    if (this.runPhase === 'idle' && !goesOn)
      this.lastBeforeRun = runPhase === 'thinking' ? this.messages.at(-1)?.id : undefined;
    this.runPhase = runPhase;
    this.runId = runId;
    this.activeToolCallCount = activeToolCallCount > 0 ? activeToolCallCount : undefined;
  }

  setWaitingWorkers(workerIds: readonly string[]): void {
    this.waitingWorkers = workerIds;
    this.findWaitingReports();
  }

  replace(messages: ChatWebViewMessage[]): void {
    this.messages = messages;
    this.byId = new Map(messages.map((message) => [message.id, message]));
    this.findWaitingReports();
  }

  prepend(older: ChatWebViewMessage[]): void {
    this.replace([...older, ...this.messages]);
  }

  /** Adds new messages in the order of their times, after existing ones of the same time. */
  add(messages: ChatWebViewMessage[]): void {
    this.replace([...this.messages, ...messages]);
    this.sort();
  }

  sort(): void {
    this.messages.sort((a, b) => a.ts - b.ts);
  }

  private findWaitingReports(): void {
    const before = this.waitingReports;
    this.waitingReports = new Set(
      this.waitingWorkers.flatMap(
        (id) => this.messages.findLast((message) => reportedWorkerId(message) === id) ?? [],
      ),
    );
    for (const message of this.messages) {
      if (before.has(message) !== this.isWaitingReport(message)) this.markChanged(message);
    }
  }
}
