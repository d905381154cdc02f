import { useState } from 'react';

/**
 * Returns the chosen item, and a function that chooses another one by its id. At first, the first item of
 * the list is chosen. It stays chosen when the list's order changes, until it leaves the list.
 */
export function useSteadyChoice<Item>(items: readonly Item[], idOf: (item: Item) => string) {
  const [chosenId, choose] = useState('');
  const chosen = items.find((item) => idOf(item) === chosenId) ?? items[0];
  if (chosen && idOf(chosen) !== chosenId) choose(idOf(chosen));
  return [chosen, choose] as const;
}
