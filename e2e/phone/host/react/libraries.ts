import { copyFileSync, existsSync } from 'node:fs';
import { join, parse } from 'node:path';
import type { PhonePlatform } from '../../phone';
import type { Disk } from '../disk';
import type { Engine } from '../engine';
import { type Foreign, Misuse, taken } from '../realm';
import { INSETS, SCREEN } from '../screen';
import type { Parts } from './reactModules';

const quiet = () => {};
const neverAsked = () => {
  throw new Misuse('This phone does not fetch that way yet.');
};

/** Animations run to their end at once; one that repeats goes on until it is stopped. */
function animations({ global, enter }: Engine) {
  const running = new Map<number, Foreign>();
  return {
    startAnimatingNode(id: number, _node: number, config: Foreign, ended: Foreign) {
      if (config.iterations === -1) return void running.set(id, ended);
      global.setTimeout(() => ended({ finished: true, value: config.toValue }), 0);
    },
    stopAnimation(id: number) {
      const ended = running.get(id);
      running.delete(id);
      if (ended) enter(() => ended({ finished: false }));
    },
    getValue: (_node: number, answer: Foreign) => answer(0),
    ...Object.fromEntries(
      [
        'startOperationBatch',
        'finishOperationBatch',
        'createAnimatedNode',
        'updateAnimatedNodeConfig',
        'startListeningToAnimatedNodeValue',
        'stopListeningToAnimatedNodeValue',
        'connectAnimatedNodes',
        'disconnectAnimatedNodes',
        'setAnimatedNodeValue',
        'setAnimatedNodeOffset',
        'flattenAnimatedNodeOffset',
        'extractAnimatedNodeOffset',
        'connectAnimatedNodeToView',
        'connectAnimatedNodeToShadowNodeFamily',
        'disconnectAnimatedNodeFromView',
        'restoreDefaultValues',
        'dropAnimatedNode',
        'addAnimatedEventToView',
        'removeAnimatedEventFromView',
        'queueAndExecuteBatchedOperations',
        'addListener',
        'removeListeners',
      ].map((name) => [name, quiet]),
    ),
  };
}

/** A file's place in the person's downloads; one that is there already keeps its name. */
function freePath(folder: string, name: string): string {
  const { name: stem, ext } = parse(name);
  for (let count = 0; ; count += 1) {
    const path = join(folder, count ? `${stem} (${count})${ext}` : name);
    if (!existsSync(path)) return path;
  }
}

/** The native halves of the libraries that follow React Native's ways. */
export function libraries(
  platform: PhonePlatform,
  engine: Engine,
  answerWebView: (mayLoad: boolean, question: number) => void,
  disk: Disk,
): Parts {
  const frame = { x: 0, y: 0, width: SCREEN.width, height: SCREEN.height };
  return {
    [platform === 'android' ? 'NativeAnimatedModule' : 'NativeAnimatedTurboModule']:
      animations(engine),
    RNCSafeAreaContext: {
      getConstants: () => ({ initialWindowMetrics: { insets: INSETS, frame } }),
    },
    RNSModule: {},
    RNGestureHandlerModule: {
      install: () => true,
      createGestureHandler: quiet,
      attachGestureHandler: quiet,
      updateGestureHandler: quiet,
      dropGestureHandler: quiet,
      flushOperations: quiet,
    },
    RNCWebViewModule: {
      isFileUploadSupported: async () => true,
      shouldStartLoadWithLockIdentifier: answerWebView,
    },
    // It is linked, and idle in a build without a key.
    ...(platform === 'android' && { JPushModule: {} }),
    ReactNativeBlobUtil: {
      getConstants: () => ({}),
      addListener: quiet,
      removeListeners: quiet,
      // The library looks whether they are there. The app has requests of its own.
      fetchBlob: neverAsked,
      fetchBlobForm: neverAsked,
      async copyToMediaStore(file: Foreign, collection: string, path: string) {
        const { name, parentFolder } = taken(file);
        if (collection !== 'Download' || parentFolder) {
          throw new Misuse(`This phone saves nothing to ${collection}/${parentFolder} yet.`);
        }
        copyFileSync(path, freePath(disk.downloads, name));
        return `content://media/external/downloads/${encodeURIComponent(name)}`;
      },
    },
  };
}

/** Asked for by libraries that do without them. */
export const ABSENT = new Set([
  // Other platforms have these.
  'IntentAndroid',
  'LinkingManager',
  'ModalManager',
  'ExpoRouterToolbarModule',
  'PhoneAudio',
  'AccessibilityInfo',
  'AccessibilityManager',
  'RNEdgeToEdge',
  // These are the developer's tools.
  'EXDevLauncher',
  'ExpoGo',
  'FrameRateLogger',
  'ExpoObserve',
  'NativePerformanceCxx',
  // Animations run in the app's own engine here.
  'WorkletsModule',
  'ReanimatedModule',
  // These are older or other ways to the same end.
  'NativeUnimoduleProxy',
  'NativeModulesProxy',
  'RNVectorIconsManager',
  'RNVectorIconsModule',
  'ExpoSplashScreen',
]);
