import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { Modal, ScrollView, StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { fixedColors } from '@/ui/fixedColors';
import { HeaderIconButton } from '@/ui/HeaderIconButton';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/themedStyles';
import { useRequestClose } from '@/ui/useModalFocus';

/** A card at the lower edge, over the project's sessions. It is open while it is mounted. */
export function NewChatSheet({ onClose, children }: { onClose(): void; children: ReactNode }) {
  const styles = useStyles();
  const { t } = useTranslation();
  const { bottom } = useSafeAreaInsets();
  const requestClose = useRequestClose(true, onClose);
  return (
    <Modal
      transparent
      animationType="fade"
      onRequestClose={requestClose}
      statusBarTranslucent
      navigationBarTranslucent
      aria-label={t('start_new_chat')}
    >
      <View
        aria-hidden
        style={styles.backdrop}
        onStartShouldSetResponder={() => true}
        onResponderRelease={onClose}
      />
      <View accessibilityViewIsModal style={styles.card}>
        <View style={styles.header}>
          <Text role="heading" step="navigationTitle">
            {t('start_new_chat')}
          </Text>
          <HeaderIconButton
            icon="close"
            iconSize={22}
            label={t('close')}
            onPress={onClose}
            testID="project-launch-close"
          />
        </View>
        <ScrollView
          keyboardShouldPersistTaps="handled"
          contentContainerStyle={[styles.body, { paddingBottom: bottom + 16 }]}
          testID="project-launch-scroll"
        >
          {children}
        </ScrollView>
      </View>
    </Modal>
  );
}

const useStyles = themedStyles((colors) => ({
  backdrop: { ...StyleSheet.absoluteFill, backgroundColor: fixedColors.scrim },
  card: {
    width: '100%',
    maxWidth: 640,
    maxHeight: '85%',
    marginTop: 'auto',
    alignSelf: 'center',
    borderTopLeftRadius: 22,
    borderTopRightRadius: 22,
    backgroundColor: colors.groupedSurface,
  },
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    paddingTop: 8,
    paddingLeft: 16,
    paddingRight: 6,
  },
  body: { paddingHorizontal: 16, paddingTop: 4 },
}));
