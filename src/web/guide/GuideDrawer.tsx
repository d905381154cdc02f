/*
 * Draws a panel at the left edge of a dimmed modal, with a title bar above the scrolling
 * `children`. The close button, a press beside the panel and the modal's close request all call
 * `onClose`, and the parent must then unmount the drawer. Choosing a section closes it too, but
 * through the parent: `open` in `DocsPage` resets the menu state, so the navigation needs to know
 * nothing of the drawer.
 */
import { type ReactNode, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { ScrollView, View } from 'react-native';
import { Icon } from '@/ui/Icon';
import { AccessibleButton } from '@/ui/input/AccessibleButton';
import { DimmedModal } from '@/ui/modal/DimmedModal';
import { useWebModalFocus } from '@/ui/modal/useModalFocus';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';

/** Shows the navigation when the window is too narrow to have it beside the text. */
export function GuideDrawer({ onClose, children }: { onClose(): void; children: ReactNode }) {
  const { t } = useTranslation();
  const styles = useStyles();
  const panel = useRef<View>(null);
  // The drawer is mounted only while open, so `visible` is constant. No element is named for the
  // first focus or for its return, which leaves both to the hook.
  useWebModalFocus({ visible: true, containerRef: panel });
  return (
    <DimmedModal label={t('docs_page_title')} onRequestClose={onClose} onPressBeside={onClose}>
      <View ref={panel} style={styles.panel} testID="docs-drawer">
        <View style={styles.header}>
          <Text role="heading" step="navigationTitle">
            {t('docs_page_title')}
          </Text>
          <AccessibleButton
            accessibilityLabel={t('close')}
            onPress={onClose}
            style={styles.close}
            testID="docs-drawer-close"
          >
            <Icon name="close" tone="secondary" />
          </AccessibleButton>
        </View>
        <ScrollView contentContainerStyle={styles.body}>{children}</ScrollView>
      </View>
    </DimmedModal>
  );
}

/**
 * The limit of 86% keeps a strip beside the panel free to press: in a window 320 wide, the panel
 * takes about 275 and leaves 45. From a width of about 349 on, the panel has its full 300.
 */
const useStyles = themedStyles((colors) => ({
  panel: {
    position: 'absolute',
    top: 0,
    bottom: 0,
    left: 0,
    width: 300,
    maxWidth: '86%',
    backgroundColor: colors.bg,
  },
  header: {
    height: 56,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    paddingLeft: 20,
    paddingRight: 6,
    borderBottomWidth: 1,
    borderBottomColor: colors.border,
  },
  close: { width: 44, height: 44, alignItems: 'center', justifyContent: 'center' },
  body: { padding: 8, paddingVertical: 16 },
}));
