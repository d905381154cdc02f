type Speaker = 'user' | 'agent';

const elementId = (speaker: Speaker) => `speaker-${speaker}`;

/** The names stand once in the document, unseen, and every row points to one of them. */
export const SPEAKERS_HTML = (['user', 'agent'] as const)
  .map((speaker) => `<span id="${elementId(speaker)}" hidden></span>`)
  .join('');

/** Has a screen reader say whose a row is. Nothing of that is seen, marked or copied. */
export const spokenBy = (speaker: Speaker) =>
  ` role="article" aria-labelledby="${elementId(speaker)}"`;

export function nameSpeakers(names: Record<Speaker, string>): void {
  for (const speaker of ['user', 'agent'] as const) {
    const element = document.getElementById(elementId(speaker));
    if (element) element.textContent = names[speaker];
  }
}
