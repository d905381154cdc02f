import { type ReactNode, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { ScrollView, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { HeaderIconButton } from '@/ui/frame/HeaderIconButton';
import { DimmedModal } from '@/ui/modal/DimmedModal';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';

/** A fixed height. Otherwise the sheet would jump when an agent with more or fewer models is chosen. */
const HEIGHT = 680;

/** A card at the lower edge, over the project's sessions. It is open while it is mounted. */
export function NewChatSheet({ onClose, children }: { onClose(): void; children: ReactNode }) {
  const styles = useStyles();
  const { t } = useTranslation();
  const { bottom } = useSafeAreaInsets();
  // The content never shrinks. If it did while scrolled to the end, it would move under the finger.
  const [minHeight, setMinHeight] = useState(0);
  return (
    <DimmedModal label={t('start_new_chat')} onRequestClose={onClose} onPressBeside={onClose}>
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
          onContentSizeChange={(_width, height) => setMinHeight((held) => Math.max(held, height))}
          contentContainerStyle={[styles.body, { minHeight, paddingBottom: bottom + 16 }]}
          testID="project-launch-scroll"
        >
          {children}
        </ScrollView>
      </View>
    </DimmedModal>
  );
}

const useStyles = themedStyles((colors) => ({
  card: {
    width: '100%',
    maxWidth: 640,
    height: HEIGHT,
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
