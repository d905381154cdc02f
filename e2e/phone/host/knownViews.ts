import type { PhonePlatform } from '../phone';
import { declaredModules } from './expo/nativeSources';

const BOTH = [
  ...['View', 'Text', 'VirtualText', 'RawText', 'SelectableText', 'ImageView'],
  ...['ScrollView', 'ModalHostView', 'SafeAreaView'],
];
const OF_PLATFORM: Record<PhonePlatform, string[]> = {
  android: [
    ...['TextInput', 'Switch', 'ProgressBar', 'SwipeRefreshLayout', 'TextInlineImage'],
    ...['HorizontalScrollView', 'HorizontalScrollContentView'],
  ].map((name) => `Android${name}`),
  ios: [
    ...['SinglelineTextInputView', 'MultilineTextInputView', 'Switch', 'ActivityIndicatorView'],
    ...['RefreshControl', 'ScrollContentView', 'InputAccessoryView'],
  ].map((name) => `RCT${name}`),
};
/** The views of the libraries for screens, SVG, web views, gestures and the safe area. */
const LIBRARIES = /^(RNS|RNSVG)[A-Z]\w+$|^RNC(WebView|SafeArea\w+)$|^RNGestureHandler\w+$/;
const EXPO = /^ViewManagerAdapter_([A-Za-z]+?)(?:_(\w+))?$/;

/** Whether the native build contains this view. An unknown view would stay empty. */
export function isKnownView(platform: PhonePlatform, name: string): boolean {
  const [, module, view] = EXPO.exec(name) ?? [];
  if (module) {
    const views = declaredModules(platform).get(module)?.views;
    return view ? Boolean(views?.has(view)) : Boolean(views?.size);
  }
  return (
    BOTH.some((each) => name === `RCT${each}`) ||
    OF_PLATFORM[platform].includes(name) ||
    LIBRARIES.test(name)
  );
}
