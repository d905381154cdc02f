import type { ReactNode } from 'react';
import { KeyboardAvoidingView, Modal, StyleSheet, View } from 'react-native';
import { Text } from './Text';
import { themedStyles } from './themedStyles';
import { useRequestClose } from './useModalFocus';

interface Props {
  title: string;
  /** The system's back was pressed. */
  onRequestClose(): void;
  onPressBeside?(): void;
  onShow?(): void;
  testID?: string;
  children: ReactNode;
}

/** A card with a title over the dimmed screen. It is open for as long as it is mounted. */
export function CentredDialog({ title, testID, children, ...on }: Props) {
  const styles = useStyles();
  const requestClose = useRequestClose(true, on.onRequestClose);
  return (
    <Modal
      transparent
      animationType="fade"
      onRequestClose={requestClose}
      onShow={on.onShow}
      statusBarTranslucent
      navigationBarTranslucent
      aria-label={title}
    >
      <View
        aria-hidden
        style={styles.backdrop}
        onStartShouldSetResponder={() => true}
        onResponderRelease={on.onPressBeside}
      />
      <KeyboardAvoidingView behavior="padding" style={styles.layer}>
        <View accessibilityViewIsModal style={styles.card} testID={testID}>
          <Text role="heading" step="navigationTitle">
            {title}
          </Text>
          {children}
        </View>
      </KeyboardAvoidingView>
    </Modal>
  );
}

const useStyles = themedStyles((colors) => ({
  backdrop: { ...StyleSheet.absoluteFill, backgroundColor: 'rgba(0, 0, 0, 0.4)' },
  layer: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: 20,
    pointerEvents: 'box-none',
  },
  card: {
    width: '100%',
    maxWidth: 320,
    padding: 20,
    gap: 16,
    borderRadius: 20,
    backgroundColor: colors.groupedSurface,
    boxShadow: '0px 12px 40px rgba(0, 0, 0, 0.18)',
  },
}));
