import { createStore } from 'zustand/vanilla';
import { FIRST_TURNS, OLDER_TURNS } from '@/chat/history/historyAmounts';
import type { ChatSession } from '@/chat/session/chatSession';
import { currentOnly } from '@/model/async/currentOnly';
import { errorMessage } from '@/model/failure/errorMessage';
import { type ChatMessage, envelopeToChatMessage } from '@/model/message/chatMessage';
import { readable } from '@/model/screen/screenModel';
import { endAll, whenever } from '@/model/screen/whenever';
import { useChatStore } from '@/model/stores/chatStore';
import { useSheetsStore } from '@/model/stores/sheetsStore';
import { getAppActivity, subscribeAppActivity } from '@/platform/appState';
import type { PersonalSessionMessage } from '@/storage/bodies/personalSessionBodyRows';
import type { PersonalSessionBodyStore } from '@/storage/bodies/personalSessionBodyStore';
import { getChatOutboundMessages } from '@/storage/documents/chatOutbound';
import type { accountRuntime } from '@/sync/account/accountRuntime';
import { advanceOutgoingMessage } from '@/sync/outbound/advanceOutgoingMessage';
import { attemptsUnderWay } from '@/sync/outbound/attemptsUnderWay';
import { idsOfOutgoingMessage, type OutgoingMessage } from '@/sync/outbound/outgoingMessage';
import type { BodyCatchUp } from '@/sync/replica/bodies/bodyReplicaCoordinator';
import { reportPersonalBodyReplicaFailure } from '@/sync/replica/bodies/reportFailure';
import type { bodyCatchUps } from '@/sync/replica/bodies/startPersonalBodyReplicaSync';
import { shouldRecoverVisibleBodyAfterRun } from '@/sync/replica/bodyReplicaSignals';
import { recordPersonalSessionHistoryError } from './historyMetrics';
import { mergeVisibleChatMessages } from './mergeVisibleChatMessages';
import { createReadMark, watermarkOf } from './readMark';

export interface ChatHistoryPorts {
  bodies: Pick<PersonalSessionBodyStore, 'getState' | 'getMessages' | 'subscribe'>;
  catchUps: typeof bodyCatchUps;
  /** The newest turns, or the newest before a message, oldest first. */
  readLocalHistory(
    accountId: string,
    sessionId: string,
    turnLimit: number,
    beforeSequence?: number,
  ): Promise<PersonalSessionMessage[]>;
  /** The number for which `readLocalHistory` would have to be asked to give these messages again. */
  turnsIn(messages: readonly ChatMessage[]): number;
  syncVisibleBody(sessionId: string): Promise<void>;
  runtime: Pick<typeof accountRuntime, 'markSessionRead'>;
}

/** What a machine says to somebody who may not read a conversation. */
const REFUSAL = /permission[ _]denied|forbidden|not_found/i;

export type ChatHistory = ReturnType<typeof createChatHistory>;

/**
 * Fills the chat store from the local replica for as long as the chat is the one in front.
 *
 * What comes from the machine shows at once, unless it comes in several pages. They begin with the
 * oldest, so each would end the conversation too early: it ends as before until the last is here.
 */
export function createChatHistory(
  chat: ChatSession,
  ports: ChatHistoryPorts,
  on: { returned(message: OutgoingMessage): void; isReadAbove(): boolean },
) {
  const { accountId, sessionId } = chat;
  const conversation = useChatStore.getState;
  const store = createStore(() => ({
    isPresented: false,
    loadingOlder: false,
    /** False while nothing of the conversation has come from its machine. */
    isStored: true,
    /** Its machine doesn't show the conversation to this person. */
    isRefused: false,
    /** Newer messages are on their way, and show together. */
    isCatchingUp: false,
  }));
  const isOpen = () => store.getState().isPresented && chat.isShown() && chat.isSignedIn();
  const catchUp = () => ports.catchUps.getState().sessions.get(sessionId);
  /** Somebody sees the newest that is stored. */
  const isLookedAt = () => isOpen() && !catchUp() && getAppActivity() === 'active';
  const readMark = createReadMark(isLookedAt, (watermark) =>
    ports.runtime.markSessionRead(sessionId, new Date().toISOString(), watermark),
  );
  const openings = currentOnly();
  const syncs = currentOnly();

  let turnLimit = FIRST_TURNS;
  /** The last reading. The page tells messages by identity, so an unchanged one keeps its object. */
  let loaded = new Map<string, { stored: PersonalSessionMessage; message: ChatMessage }>();
  let running: Promise<void> | undefined;
  let isAskedAgain = false;
  /** The session's record counts messages that are not here. */
  let isBehind = false;
  /** Up to this revision the machine has told all that it has, whatever the record counts. */
  let toldRevision = 0;

  function toMessage(stored: PersonalSessionMessage): ChatMessage {
    const known = loaded.get(stored.id);
    const isSame = (['payload', 'ts', 'role', 'deliveryState'] as const).every(
      (field) => known?.stored[field] === stored[field],
    );
    return known && isSame ? known.message : envelopeToChatMessage(stored, stored.deliveryState);
  }

  /** The messages of the outbound cache that the replica holds, also further up than is shown. */
  function readReplicated(ongoing: BodyCatchUp | undefined): Promise<PersonalSessionMessage[]> {
    const outbound = getChatOutboundMessages(accountId, sessionId);
    return ports.bodies.getMessages(accountId, sessionId, {
      messageIds: outbound.flatMap(idsOfOutgoingMessage),
      beforeSequence: ongoing && ongoing.lastSequence + 1,
    });
  }

  /** Lets go of what the replica holds now, and lays the rest back into the conversation. */
  function settleOutbound(replicated: readonly PersonalSessionMessage[]): void {
    const ids = new Set([...loaded.keys(), ...replicated.map(({ id }) => id)]);
    const shown = new Set(conversation().messages.map(({ id }) => id));
    for (const { id } of getChatOutboundMessages(accountId, sessionId)) {
      const address = { accountId, sessionId, id };
      advanceOutgoingMessage(address, { type: 'replicated', ids });
      if (shown.has(id)) continue;
      const isUnderWay = attemptsUnderWay.has(id);
      advanceOutgoingMessage(address, { type: 'reopened', isUnderWay }, on.returned);
    }
  }

  function merge(): void {
    const { messages, queue, setMessages } = conversation();
    const awaited = new Set([
      ...getChatOutboundMessages(accountId, sessionId).map(({ id }) => id),
      ...(queue?.pending ?? []).map((entry) => entry.clientMessageId || entry.id),
    ]);
    const replica = [...loaded.values()].map(({ message }) => message);
    setMessages(mergeVisibleChatMessages(messages, replica, awaited));
  }

  /** Of a conversation that is catching up, only what was here before. */
  async function read(ongoing: BodyCatchUp | undefined): Promise<PersonalSessionMessage[]> {
    const readTurns = (before?: number) =>
      ports.readLocalHistory(accountId, sessionId, turnLimit, before);
    if (ongoing) return readTurns(ongoing.lastSequence + 1);

    const newestShown = [...loaded.values()].at(-1)?.stored.localSequence;
    let messages = await readTurns();
    if (newestShown === undefined || !on.isReadAbove()) return messages;
    // Whoever reads further up keeps the rows that they see, so all that has come since joins them.
    let [oldest] = messages;
    while (oldest && oldest.localSequence > newestShown) {
      const older = await readTurns(oldest.localSequence);
      messages = [...older, ...messages];
      [oldest] = older;
    }
    return messages;
  }

  async function loadOnce(): Promise<void> {
    const isCurrent = openings.begin();
    const ongoing = catchUp();
    try {
      const [body, messages, replicated] = await Promise.all([
        ports.bodies.getState(accountId, sessionId),
        read(ongoing),
        readReplicated(ongoing),
      ]);
      if (!isCurrent() || !isOpen()) return;
      if (ongoing !== catchUp()) {
        isAskedAgain = true;
        return;
      }
      store.setState({ isStored: !!body });
      loaded = new Map(
        messages.map((stored) => [stored.id, { stored, message: toMessage(stored) }]),
      );
      settleOutbound(replicated);
      if (conversation().loading) chat.restoreRunPhase();
      merge();
      const oldest = messages[0]?.localSequence ?? 0;
      conversation().setHasMore(!!body?.hasOlder || oldest > (body?.firstCachedSeq ?? oldest));
      conversation().setSessionLoadFailed(false);
      const { session } = chat.getState();
      const revision = body?.cachedBodyRevision ?? 0;
      // The record of a session that is in no list may count messages that have yet to come.
      isBehind = Math.max(revision, toldRevision) < (session?.bodyRevision ?? 0);
      if (ongoing || isBehind || !session) return;
      const token = `${sessionId}:${revision}:${messages.length}`;
      readMark.loaded({ token, watermark: watermarkOf(session, revision) });
    } catch {
      recordPersonalSessionHistoryError('cache', 'local_history_read_failed');
      if (!isCurrent() || !isOpen()) return;
      conversation().setSessionLoadFailed(true);
      conversation().setLoading(false);
    }
  }

  /** One reading at a time, and one more for all who asked meanwhile. Never fails. */
  function load(): Promise<void> {
    if (!isOpen()) return Promise.resolve();
    isAskedAgain = true;
    running ??= (async () => {
      while (isAskedAgain) {
        isAskedAgain = false;
        await loadOnce();
      }
      running = undefined;
    })();
    return running;
  }

  function loadNews(): void {
    if (!catchUp()) void load();
  }

  /** Over only once what has come is shown. */
  async function followCatchUp([isCatchingUp]: readonly [boolean]): Promise<void> {
    if (isCatchingUp) store.setState({ isCatchingUp });
    if (isCatchingUp || !store.getState().isCatchingUp) return;
    await load();
    store.setState({ isCatchingUp: !!catchUp() });
    await readMark.attempt();
  }

  function syncVisible(failure: string): void {
    if (!isOpen()) return;
    const isCurrent = syncs.begin();
    const note = (isRefused: boolean) => isCurrent() && store.setState({ isRefused });
    const counted = chat.getState().session?.bodyRevision ?? 0;
    const asked = ports.syncVisibleBody(sessionId).then(() => {
      note(false);
      const isAll = store.getState().isStored && chat.getState().isReachable && !catchUp();
      if (!isCurrent() || !isBehind || !isAll) return;
      // A machine that was set back to a backup never sends the rest, and the chat would stay unread.
      toldRevision = counted;
      loadNews();
    });
    asked.catch((error) => {
      note(REFUSAL.test(errorMessage(error)));
      recordPersonalSessionHistoryError('relay', failure);
      reportPersonalBodyReplicaFailure('visible_sync', { sessionId, error });
    });
  }

  function open(): void {
    openings.cancel();
    readMark.reset();
    conversation().clear();
    conversation().setLoading(true);
    conversation().setHasMore(false);
    conversation().setSessionId(sessionId);
    void load().then(() => syncVisible('visible_history_sync_failed'));
  }

  /** This waits a moment, as whoever has emptied the store may be about to fill it. */
  function adoptIfFree(): void {
    queueMicrotask(() => {
      const isFree = conversation().sessionId === null && chat.isSignedIn();
      if (isFree && store.getState().isPresented) open();
    });
  }

  function followSession() {
    let before = chat.getState().session;
    return chat.subscribe(() => {
      const [was, now] = [before, chat.getState().session];
      before = now;
      if (!now) return;
      if (!was) syncVisible('visible_history_sync_failed');
      if (shouldRecoverVisibleBodyAfterRun(was?.activity, now.activity, true)) {
        syncVisible('visible_terminal_sync_failed');
      }
      // The counts of a reply come after its last words; without them it would stay unread.
      const counts = ['attentionCount', 'lastAttentionId', 'visibleMessageCount'] as const;
      if (counts.some((count) => now[count] !== was?.[count])) loadNews();
    });
  }

  const shownTurns = () => ports.turnsIn(conversation().messages);

  function close(): void {
    openings.cancel();
    store.setState({ isPresented: false });
    if (!chat.isShown()) return;
    // Whoever comes back from a preview finds the place where they were reading.
    turnLimit = Math.max(turnLimit, shownTurns());
    conversation().clear();
  }

  return {
    ...readable(store),
    readMark,
    isLookedAt,
    reload: load,

    /** The chat is the one in front until the returned function is called. */
    present(): () => void {
      if (!accountId || !sessionId) return () => {};
      useSheetsStore.getState().closeFileDrawer();
      conversation().clear();
      store.setState({ isPresented: true });
      open();
      return endAll(
        close,
        ports.bodies.subscribe(accountId, sessionId, loadNews),
        whenever([ports.catchUps], () => [!!catchUp()], followCatchUp),
        subscribeAppActivity(() => void readMark.attempt()),
        followSession(),
        whenever(
          [chat],
          () => [chat.getState().isReachable],
          ([isBack]) => {
            if (isBack && !store.getState().isStored) syncVisible('visible_history_sync_failed');
          },
        ),
        whenever([useChatStore], () => [conversation().sessionId], adoptIfFree),
        whenever(
          [useChatStore],
          () => [conversation().queue],
          // A reading that is under way merges by itself, and knows more.
          ([queue]) => queue && !running && isOpen() && loaded.size > 0 && merge(),
        ),
      );
    },

    async loadOlderMessages(): Promise<void> {
      const { hasMore, loading } = conversation();
      if (!isOpen() || !hasMore || loading || store.getState().loadingOlder) return;
      store.setState({ loadingOlder: true });
      turnLimit = Math.max(turnLimit, shownTurns()) + OLDER_TURNS;
      await load();
      store.setState({ loadingOlder: false });
    },
  };
}
