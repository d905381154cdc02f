import { useTranslation } from 'react-i18next';
import { View } from 'react-native';
import { useDesktopRoomListModel } from '@/desktop/rooms/list/useDesktopRoomListModel';
import { Icon } from '@/ui/Icon';
import { LoadState } from '@/ui/status/LoadState';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';

/** Shown while no room is open. The sidebar lists the rooms. */
export function DesktopSpacesScreen() {
  const styles = useStyles();
  const { t } = useTranslation();
  const { rooms, loading, failed, retry } = useDesktopRoomListModel();
  const hasRooms = rooms.length > 0;
  return (
    <View style={styles.page} testID="desktop-spaces-root">
      {loading ? (
        <LoadState state="loading" />
      ) : failed ? (
        <LoadState state="failed" text={t('spaces_load_failed')} onRetry={retry} />
      ) : (
        <>
          <Icon name="people-outline" size={42} tone="tertiary" />
          <Text role="heading" step="desktop.pageTitle" centred>
            {t(hasRooms ? 'spaces_select_title' : 'spaces_empty_title')}
          </Text>
          {!hasRooms && (
            <Text step="desktop.body" tone="secondary" centred>
              {t('spaces_empty_body')}
            </Text>
          )}
        </>
      )}
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  page: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 10,
    padding: 32,
    backgroundColor: colors.bg,
  },
}));
