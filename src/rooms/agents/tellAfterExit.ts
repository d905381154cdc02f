import { delay } from '@/model/async/delay';
import { joinFacts } from '@/model/text/joinFacts';
import { alert } from '@/platform/dialogs';
import { okButton } from '@/platform/dialogs/drawnDialogs';
import { whenNobodyTypes } from '@/ui/input/typing';

/** What the person reads about an agent that has left a room. */
interface Notice {
  agentName: string;
  text: string;
  /** Whether the person should still read this when the dialog opens. */
  isWanted(): boolean;
}

/** Agents that leave a room together have their notices ready at nearly the same time. */
const GATHERING_MS = 500;

let gathered: Notice[] = [];
let dialog: Promise<void> | undefined;

const namesOf = (notices: readonly Notice[]) =>
  joinFacts(...notices.map(({ agentName }) => agentName));

function describe(notices: readonly Notice[]): string {
  const texts = [...new Set(notices.map(({ text }) => text))];
  if (texts.length === 1) return texts.join();
  return texts
    .map((text) => `${namesOf(notices.filter((notice) => notice.text === text))}\n${text}`)
    .join('\n\n');
}

async function showGathered(): Promise<void> {
  await delay(GATHERING_MS);
  await whenNobodyTypes();
  const notices = gathered.filter(({ isWanted }) => isWanted());
  gathered = [];
  dialog = undefined;
  if (notices.length === 0) return;
  await new Promise<void>((resolve) =>
    alert(namesOf(notices), describe(notices), [{ ...okButton(), onPress: resolve }]),
  );
}

/** Shows one dialog for all agents that leave together. Settles when the person has read it. */
export function tellAfterExit(notice: Notice): Promise<void> {
  gathered.push(notice);
  dialog ??= showGathered();
  return dialog;
}
