import type { Ref } from 'react';
import { useTranslation } from 'react-i18next';
import { View } from 'react-native';
import { visibleName } from '@/model/text/visibleText';
import { DesktopIconButton } from '@/ui/desktop/DesktopIconButton';
import { DesktopContextMenu } from '@/ui/desktop/menu/DesktopContextMenu';
import { useDesktopContextMenu } from '@/ui/desktop/menu/useDesktopContextMenu';
import { keepsWindow, movesWindow } from '@/ui/desktop/windowDrag';
import { DESKTOP_WORKSPACE_HEADER_HEIGHT } from '@/ui/desktop/workspaceMetrics';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';

interface Props {
  title: string;
  titleRef?: Ref<View>;
  onOpenDetails(): void;
  /** Absent if the person may not rename the room. */
  onRename?: () => void;
}

/** A room's name with a context menu, and the button for the room's details. */
export function DesktopRoomHeader({ title, titleRef, onOpenDetails, onRename }: Props) {
  const { t } = useTranslation();
  const styles = useStyles();
  const menu = useDesktopContextMenu();
  const details = t('spaces_details_accessibility');
  const rename = onRename && { label: t('rename_session'), onSelect: onRename };
  return (
    <View {...movesWindow} style={styles.header}>
      <View
        ref={titleRef}
        tabIndex={0}
        {...keepsWindow}
        {...(menu.bindings as object)}
        style={styles.title}
        testID="desktop-room-title"
      >
        <Text role="heading" step="desktop.roomTitle" numberOfLines={1}>
          {visibleName(title)}
        </Text>
      </View>
      <View {...keepsWindow}>
        <DesktopIconButton
          icon="ellipsis-horizontal"
          label={details}
          onPress={onOpenDetails}
          testID="desktop-room-details"
        />
      </View>
      <DesktopContextMenu
        menu={menu}
        actions={[{ label: details, onSelect: onOpenDetails }, ...(rename ? [rename] : [])]}
      />
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  header: {
    height: DESKTOP_WORKSPACE_HEADER_HEIGHT,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: 8,
    paddingLeft: 16,
    paddingRight: 4,
  },
  title: { flexShrink: 1, minWidth: 0, borderRadius: 4, outlineColor: colors.brand },
}));
