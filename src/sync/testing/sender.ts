import type { RelayRequestFrame } from '@/model/relayFrame';
import { personalSyncIdentity } from '@/model/sessionSync';
import { useMachinesStore } from '@/model/stores/machinesStore';
import {
  flushChatOutboundStorage,
  getChatOutboundMessages,
  getChatOutboundSessionIds,
} from '@/storage/chatOutbound';
import { ensureLocalSession } from '@/sync/account/ensureLocalSession';
import { advanceOutgoingMessage } from '@/sync/outbound/advanceOutgoingMessage';
import { ChatSendRejectedError } from '@/sync/outbound/chatSendErrors';
import { recoverOrRetryDurableSend, sendWithDurableRecovery } from '@/sync/outbound/durableSend';
import { getRelayManager } from '@/sync/relay/relayRegistry';

interface Typed {
  id: string;
  content: string;
}

const UNACKNOWLEDGED = ['local_pending', 'sending', 'unconfirmed'];

/** A person at the composer, with no more between them and the machine than a send needs. */
export function createSender(
  { userId: accountId, machineId }: Record<'userId' | 'machineId', string>,
  on: {
    /** The message is on disk: from here on it must not get lost. */
    saved?(id: string): void;
    /** The machine refused it, and its text is back in the composer. */
    returned?(id: string): void;
  } = {},
) {
  const underWay = new Set<string>();

  const findRoute = () => {
    const relay = getRelayManager();
    const machine = useMachinesStore.getState().machines.find(({ id }) => id === machineId);
    const isReachable = relay?.getUserConnectionState() === 'connected' && machine?.online;
    if (!isReachable || !machine.daemonInstallationId) return null;
    return {
      identity: personalSyncIdentity(machine.daemonInstallationId),
      send: (frame: RelayRequestFrame) => relay.sendWhenReady(machineId, frame),
    };
  };

  async function attempt(
    sessionId: string,
    { id, content }: Typed,
    deliver = sendWithDurableRecovery,
  ) {
    const address = { accountId, sessionId, id };
    const route = findRoute();
    underWay.add(id);
    try {
      await flushChatOutboundStorage();
      on.saved?.(id);
      if (!route) return;
      await ensureLocalSession(sessionId);
      const identity = { ...route.identity, sessionId, clientMessageId: id };
      const params = { ...identity, text: content, queueMessageId: id };
      const request = { type: 'req', method: 'chat.enqueue', params } as const;
      const { ack } = await deliver(route.send, request, identity);
      advanceOutgoingMessage(address, { type: 'acknowledged', ack });
    } catch (error) {
      const type = error instanceof ChatSendRejectedError ? 'refused' : 'unanswered';
      let restore = false;
      advanceOutgoingMessage(address, { type }, () => {
        restore = true;
      });
      await flushChatOutboundStorage();
      if (restore) on.returned?.(id);
    } finally {
      underWay.delete(id);
    }
  }

  return {
    send(sessionId: string, typed: Typed): Promise<void> {
      advanceOutgoingMessage(
        { accountId, sessionId, id: typed.id },
        { type: 'submitted', message: { ...typed, ts: Date.now() }, reachable: !!findRoute() },
      );
      return attempt(sessionId, typed);
    },

    /** Tries again whatever waits for a connection or is shown as uncertain. */
    resend(): void {
      if (!findRoute()) return;
      for (const sessionId of getChatOutboundSessionIds(accountId)) {
        for (const message of getChatOutboundMessages(accountId, sessionId)) {
          const { id, deliveryState } = message;
          if (underWay.has(id) || !UNACKNOWLEDGED.includes(deliveryState)) continue;
          advanceOutgoingMessage({ accountId, sessionId, id }, { type: 'resent', message });
          void attempt(sessionId, message, recoverOrRetryDurableSend);
        }
      }
    },
  };
}
