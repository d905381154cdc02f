import { Appearance } from 'react-native';
import type { ColorScheme } from '.';

export const getColorScheme = (): ColorScheme =>
  Appearance.getColorScheme() === 'dark' ? 'dark' : 'light';

export function subscribeColorScheme(listener: (scheme: ColorScheme) => void): () => void {
  const subscription = Appearance.addChangeListener(() => listener(getColorScheme()));
  return () => subscription.remove();
}
