import { useEffect } from 'react';
import { useLatest } from '@/ui/useLatest';
import type { ModelChoice } from './launchRules';

/** If there is only one choice, reports it as soon as it is shown. */
export function useOnlyChoice(
  choices: readonly ModelChoice[],
  isReported: boolean,
  onSelect: (modelId: string | null) => void,
): void {
  const [first] = choices;
  const isDue = isReported && choices.length === 1 && !first?.selected;
  const dueValue = isDue ? first?.value : undefined;
  const report = useLatest(onSelect);
  useEffect(() => {
    if (dueValue !== undefined) report()(dueValue);
  }, [dueValue, report]);
}
