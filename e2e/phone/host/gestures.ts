import type { Engine } from './engine';
import type { Foreign } from './realm';
import type { ShadowNode } from './shadowTree';

const [BEGAN, ACTIVE, END] = [2, 4, 5];
const quiet = () => {};

/** The native half of react-native-gesture-handler. Of its gestures, it knows only the pinch. */
export function createGestures({ enter }: Engine) {
  const pinches: number[] = [];

  return {
    module: {
      install: () => true,
      createGestureHandler(name: string, handlerTag: number) {
        if (name === 'PinchGestureHandler') pinches.push(handlerTag);
      },
      attachGestureHandler: quiet,
      updateGestureHandler: quiet,
      dropGestureHandler: quiet,
      flushOperations: quiet,
    },
    pinch(node: ShadowNode, scale: number) {
      let detector: Foreign = node.instance;
      while (!detector.pendingProps.onGestureHandlerStateChange) detector = detector.return;
      // The detector ignores the events of other handlers.
      const send = (event: object) => {
        for (const handlerTag of pinches) {
          const { onGestureHandlerStateChange: receive } = detector.pendingProps;
          enter(() => receive({ nativeEvent: { handlerTag, ...event } }));
        }
      };
      send({ oldState: BEGAN, state: ACTIVE });
      send({ scale, focalX: 0, focalY: 0 });
      send({ oldState: ACTIVE, state: END });
    },
  };
}
