type Speaker = 'user' | 'agent';

const elementId = (speaker: Speaker) => `speaker-${speaker}`;

/** The hidden names of the user and the agent. Each row refers to one of them. */
export const SPEAKERS_HTML = (['user', 'agent'] as const)
  .map((speaker) => `<span id="${elementId(speaker)}" hidden></span>`)
  .join('');

/** Lets a screen reader say who speaks in a row. The name can't be seen, selected or copied. */
export const spokenBy = (speaker: Speaker) =>
  ` role="article" aria-labelledby="${elementId(speaker)}"`;

export function nameSpeakers(names: Record<Speaker, string>): void {
  for (const speaker of ['user', 'agent'] as const) {
    const element = document.getElementById(elementId(speaker));
    if (element) element.textContent = names[speaker];
  }
}
