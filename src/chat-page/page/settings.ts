/** The settings that the document contains for its script. */
export interface PageSettings {
  texts?: Record<string, string>;
  metrics?: boolean;
  /** Whether the page is in a wide window with a keyboard. */
  desktop?: boolean;
  /** The address shown under a long screenshot if the service's address is unknown. */
  publicHost?: string;
}

export const SETTINGS_ELEMENT_ID = 'page-settings';
export const MATHS_ELEMENT_ID = 'maths-script';

let settings: PageSettings | undefined;

export function pageSettings(): PageSettings {
  settings ??= readSettings();
  return settings;
}

function readSettings(): PageSettings {
  if (typeof document === 'undefined') return {};
  const text = document.getElementById(SETTINGS_ELEMENT_ID)?.textContent;
  return text ? JSON.parse(text) : {};
}
