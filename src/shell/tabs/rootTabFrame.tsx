import type { Stack } from 'expo-router';
import type { ComponentProps } from 'react';
import { StyleSheet, View } from 'react-native';
import { MobileRootTabBar } from '@/shell/tabs/MobileRootTabBar';
import { tabOfRoute } from '@/shell/tabs/mobileRootTab';
import { BottomEdgeTaken } from '@/ui/frame/Screen';

/** Puts the tab bar under the screens of the root tabs, so that no feature knows of the tabs. */
export const rootTabFrame: ComponentProps<typeof Stack>['screenLayout'] = ({ route, children }) => {
  const tab = tabOfRoute(route.name);
  if (!tab) return children;
  return (
    <View style={styles.frame}>
      <BottomEdgeTaken value>{children}</BottomEdgeTaken>
      <MobileRootTabBar active={tab} />
    </View>
  );
};

const styles = StyleSheet.create({ frame: { flex: 1 } });
