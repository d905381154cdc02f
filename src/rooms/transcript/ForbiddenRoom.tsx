import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { chatWidth } from '@/chat/notices/chatWidth';
import { UnsentInRoom } from '@/rooms/composer/UnsentInRoom';
import { useAuthStore } from '@/service/sign-in/authStore';

/** A notice instead of a room that the person may not see, and below it what they have written there. */
export function ForbiddenRoom({ roomId, children }: { roomId: string; children: ReactNode }) {
  const accountId = useAuthStore(({ user }) => user?.id);
  const { bottom } = useSafeAreaInsets();
  return (
    <>
      {children}
      <View style={[styles.words, { paddingBottom: bottom || 12 }]}>
        <UnsentInRoom accountId={accountId} roomId={roomId} />
      </View>
    </>
  );
}

const styles = StyleSheet.create({
  words: { ...chatWidth, flexShrink: 1, paddingHorizontal: 12 },
});
