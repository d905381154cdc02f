import { type ReactNode, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { View } from 'react-native';
import { FloatingSheet } from '@/ui/modal/FloatingSheet';

/** A fixed height. Otherwise the sheet would jump when an agent with more or fewer models is chosen. */
const HEIGHT = 680;

/** Lies over the project's sessions. It is open while it is mounted. */
export function NewChatSheet({ onClose, children }: { onClose(): void; children: ReactNode }) {
  const { t } = useTranslation();
  // The content never shrinks. If it did while scrolled to the end, it would move under the finger.
  const [minHeight, setMinHeight] = useState(0);
  return (
    <FloatingSheet
      visible
      title={t('start_new_chat')}
      height={HEIGHT}
      onClose={onClose}
      testID="project-launch"
    >
      <View
        onLayout={({ nativeEvent }) => setMinHeight(nativeEvent.layout.height)}
        style={{ minHeight, paddingHorizontal: 8 }}
      >
        {children}
      </View>
    </FloatingSheet>
  );
}
