import type { ComponentProps } from 'react';
import { View } from 'react-native';
import type { MainStack } from '@/shell/MainStack';

const KEPT = 3;

/**
 * A window stays open for days, and each conversation is a page of its own. What lies deeper beneath
 * the open screen is let go, and starts anew when somebody comes back to it.
 */
export const keepNearTheTop: ComponentProps<typeof MainStack>['screenLayout'] = ({
  route,
  navigation,
  children,
}) => {
  const { routes } = navigation.getState();
  const depth = routes.length - 1 - routes.findIndex(({ key }) => key === route.key);
  return depth < KEPT ? children : <View />;
};
