import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { MobileRootTabBar } from '@/shell/tabs/MobileRootTabBar';
import type { MobileRootTab } from '@/shell/tabs/mobileRootTab';
import { BottomEdgeTaken } from '@/ui/frame/Screen';

/** Puts the tab bar under a screen. Route files do that, so no feature knows of the tabs. */
export function RootTabFrame({ tab, children }: { tab: MobileRootTab; children: ReactNode }) {
  return (
    <View style={styles.frame}>
      <BottomEdgeTaken value>{children}</BottomEdgeTaken>
      <MobileRootTabBar active={tab} />
    </View>
  );
}

const styles = StyleSheet.create({ frame: { flex: 1 } });
