import { type ComponentType, createContext, useContext } from 'react';

export interface AboveSheetsProps {
  /** Takes the sheet around it out of the way. */
  closeSheet?: () => void;
}

export const AboveSheetsContext = createContext<ComponentType<AboveSheetsProps> | null>(null);

/** Nothing of the app can lie over a modal: one that hides the screen draws what must stay in sight. */
export function AboveSheets(props: AboveSheetsProps) {
  const InSight = useContext(AboveSheetsContext);
  return InSight && <InSight {...props} />;
}
