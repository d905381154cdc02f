import { copyFileSync, existsSync } from 'node:fs';
import { join, parse } from 'node:path';
import type { PhonePlatform } from '../../phone';
import type { Disk } from '../disk';
import type { Engine } from '../engine';
import { type Foreign, fromApp, Misuse } from '../realm';
import { INSETS, SCREEN } from '../screen';
import type { Parts } from './reactModules';

const quiet = () => {};
const unsupported = () => {
  throw new Misuse('This phone does not fetch that way yet.');
};

/** Animations jump to their end at once. A repeating animation runs until it is stopped. */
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

/** The path for a saved file. If the name is taken, the new file gets a number. */
function freePath(folder: string, name: string): string {
  const { name: stem, ext } = parse(name);
  for (let count = 0; ; count += 1) {
    const path = join(folder, count ? `${stem} (${count})${ext}` : name);
    if (!existsSync(path)) return path;
  }
}

/** The native side of libraries that are built like React Native's own modules. */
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
    RNCWebViewModule: {
      isFileUploadSupported: async () => true,
      shouldStartLoadWithLockIdentifier: answerWebView,
    },
    ReactNativeBlobUtil: {
      getConstants: () => ({}),
      addListener: quiet,
      removeListeners: quiet,
      // The library checks that these exist. The app makes its requests in another way.
      fetchBlob: unsupported,
      fetchBlobForm: unsupported,
      async copyToMediaStore(file: Foreign, collection: string, path: string) {
        const { name, parentFolder } = fromApp(file);
        if (collection !== 'Download' || parentFolder) {
          throw new Misuse(`This phone saves nothing to ${collection}/${parentFolder} yet.`);
        }
        copyFileSync(path, freePath(disk.downloads, name));
        return `content://media/external/downloads/${encodeURIComponent(name)}`;
      },
    },
  };
}

/** Modules that libraries look for, but don't need. */
export const ABSENT = new Set([
  // Each of these exists on one platform only.
  'IntentAndroid',
  'LinkingManager',
  'ModalManager',
  'ExpoRouterToolbarModule',
  'PhoneAudio',
  'ZoomedPicture',
  'BackgroundTime',
  'AccessibilityInfo',
  'AccessibilityManager',
  'RNEdgeToEdge',
  // Only an Android build with a key for JPush contains this.
  'JPushModule',
  // These are for developers.
  'EXDevLauncher',
  'ExpoGo',
  'FrameRateLogger',
  'ExpoObserve',
  'NativePerformanceCxx',
  // These run animations on a phone. In these tests, animations run in the app's own engine.
  'WorkletsModule',
  'ReanimatedModule',
  // These are older or alternative modules for the same purpose.
  'NativeUnimoduleProxy',
  'NativeModulesProxy',
  'RNVectorIconsManager',
  'RNVectorIconsModule',
  'ExpoSplashScreen',
]);
