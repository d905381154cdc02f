import { createStore } from 'zustand/vanilla';
import { until } from '@/model/screen/whenever';
import { joinFacts } from '@/model/text/joinFacts';
import { alert } from '@/platform/dialogs';
import { okButton } from '@/platform/dialogs/drawnDialogs';
import { whenNobodyTypes } from '@/ui/input/typing';

/** An agent that has left a room. */
interface Leaver {
  agentName: string;
  /** Whether the person should still read about the agent when the dialog opens. */
  isWanted(): boolean;
}

interface Notice extends Leaver {
  text: string;
}

/** The number of agents whose work is being ended. Each of them may still have a notice. */
const endings = createStore(() => ({ count: 0 }));
const countEnding = (change: 1 | -1) =>
  endings.setState(({ count }) => ({ count: count + change }));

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
  await until(endings, () => endings.getState().count === 0);
  await whenNobodyTypes();
  const notices = gathered.filter(({ isWanted }) => isWanted());
  gathered = [];
  dialog = undefined;
  if (notices.length === 0) return;
  await new Promise<void>((resolve) =>
    alert(namesOf(notices), describe(notices), [{ ...okButton(), onPress: resolve }]),
  );
}

/**
 * Waits until the agent's work has ended. `ending` resolves to what the person has to read then, or to an empty text.
 * Agents that leave together share one dialog. Settles when the person has read it.
 */
export async function tellAfterExit(leaver: Leaver, ending: Promise<string>): Promise<void> {
  countEnding(1);
  try {
    const text = await ending;
    if (!text) return;
    gathered.push({ ...leaver, text });
  } finally {
    countEnding(-1);
  }
  dialog ??= showGathered();
  await dialog;
}
