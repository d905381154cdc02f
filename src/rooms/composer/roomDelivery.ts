import { exchanged } from '@/chat/composer/exchangedText';
import { endAll } from '@/model/screen/whenever';
import type { RoomMessageTrace } from '@/storage/documents/roomDrafts';
import { deliverRoomMessage, type RoomCarrier } from './deliverRoomMessage';
import { joined, messagesIn } from './enteredMessages';
import { type EnteredRoomMessage, isAsSent, waitsForFile } from './roomComposerContents';
import type { RoomWritingState } from './roomWriting';

/** A composer that shows what is written. */
export interface RoomWritingView extends RoomCarrier {
  /** Whether the person lets those in the room have a message. May ask, and never fails. */
  mayLeave(): Promise<boolean>;
  /** Settles once the text may change without disturbing whoever writes or speaks. */
  whenFree(): Promise<void>;
  onSent(): void;
}

interface Ports {
  getState(): RoomWritingState;
  setState(change: Partial<RoomWritingState>): void;
  createId(): string;
  /** Settles when the latest state is on disk; fails when it could not be written. */
  written(): Promise<void>;
}

/** Brings what was entered into the room, one message after the other, or back into the field. */
export function createRoomDelivery({ getState, setState, createId, written }: Ports) {
  const views = new Set<RoomWritingView>();
  /** The one opened last, also after it has closed. */
  let carrier: RoomWritingView | undefined;
  let isWorking = false;
  /** The message that the person lets those in the room have. */
  let allowed: string | undefined;
  /** Ends the delivery under way. */
  let arrive = () => {};

  const whenFree = () => Promise.all([...views].map((view) => view.whenFree()));

  /** It and those behind it, in front of what has been written since. */
  async function takeBack(notice: RoomWritingState['notice']): Promise<void> {
    await whenFree();
    const { entered, ...field } = getState();
    if (entered.length === 0) return;
    const all = joined([...entered, field]);
    const exchange = exchanged(field.text, all.text);
    setState({ ...all, entered: [], returned: entered, notice, exchange });
  }

  async function ask(clientMessageId: string): Promise<void> {
    if (await carrier?.mayLeave()) allowed = clientMessageId;
    else await takeBack(null);
  }

  async function deliverFirst(first: EnteredRoomMessage): Promise<void> {
    const isFirst = () => getState().entered[0]?.clientMessageId === first.clientMessageId;
    async function note(trace: RoomMessageTrace | undefined): Promise<void> {
      if (isFirst()) setState({ entered: [{ ...first, trace }, ...getState().entered.slice(1)] });
      // What cannot be stored is sent all the same.
      await written().catch(() => {});
    }
    const lacksFile = first.attachments.some(({ status }) => status === 'failed');
    const ports = { carrier: () => carrier as RoomCarrier, note, isWanted: isFirst };
    const arrival = new Promise<'sent'>((resolve) => {
      arrive = () => resolve('sent');
    });
    const end = lacksFile
      ? 'failed'
      : await Promise.race([deliverRoomMessage(first, ports), arrival]);
    if (!isFirst()) return;
    if (end !== 'sent') return takeBack(end);
    setState({ entered: getState().entered.slice(1) });
    for (const view of views) view.onSent();
  }

  function isShown(message: EnteredRoomMessage | undefined): boolean {
    if (!message?.trace || !isAsSent(message)) return false;
    return carrier?.shows(message.trace) ?? false;
  }

  /** The conversation tells of a message before its answer comes, and also where that was lost. */
  async function look(): Promise<void> {
    if (isShown(getState().entered[0])) arrive();
    if (!isShown(getState().returned[0])) return;
    await whenFree();
    const { returned, notice, ...field } = getState();
    const [first, ...behind] = messagesIn(field, returned, createId);
    if (!first || !isShown(first)) return;
    setState({
      ...joined(behind),
      attachments: field.attachments.filter((card) => !first.attachments.includes(card)),
      returned: returned.slice(1),
      notice: returned.length > 1 ? notice : null,
    });
  }

  /** One thing at a time happens to what was entered. */
  function work(on: Promise<void>): void {
    isWorking = true;
    void on
      .catch(() => {})
      .then(() => {
        isWorking = false;
        goOn();
      });
  }

  function goOn(): void {
    const [first] = getState().entered;
    if (!first || isWorking) return;
    if (first.clientMessageId !== allowed) work(ask(first.clientMessageId));
    else if (!waitsForFile(first)) work(deliverFirst(first));
  }

  return {
    /** To be called when something was entered, and when a file has settled. */
    goOn,

    /** The first still waits for a file: it comes back, with those behind it. */
    recall(): void {
      if (!isWorking) work(takeBack(null));
    },

    /** Gives the end of the view. */
    show(view: RoomWritingView): () => void {
      views.add(view);
      carrier = view;
      void look();
      return endAll(() => void views.delete(view), view.subscribe(look));
    },
  };
}
