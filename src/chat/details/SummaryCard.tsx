import { useTranslation } from 'react-i18next';
import { Pressable, View } from 'react-native';
import { joinFacts } from '@/model/text/joinFacts';
import { Icon } from '@/ui/Icon';
import { RoomIdentityAvatar } from '@/ui/picture/Avatar';
import { Text } from '@/ui/Text';
import { MiddleEllipsisText } from '@/ui/text/MiddleEllipsisText';
import { themedStyles } from '@/ui/theme/themedStyles';
import type { SessionDetails } from './sessionDetails';

const PICTURE_SIZE = 42;

export function SummaryCard({ details, onPress }: { details: SessionDetails; onPress?(): void }) {
  const styles = useStyles();
  const { t } = useTranslation();
  const isNamedAgent = !!details.agentIdentityId;
  const name = details.agentName || details.agentLabel;
  const about =
    (isNamedAgent && details.agentDescription) ||
    joinFacts(details.currentModelLabel, details.machineName);

  const content = (
    <>
      {isNamedAgent ? (
        <RoomIdentityAvatar
          agent
          name={name}
          avatar={details.agentAvatar}
          ownerAvatar={details.agentOwnerAvatar}
          ownerName={details.agentOwnerName}
          size={PICTURE_SIZE}
        />
      ) : (
        <View style={styles.mark}>
          <Icon name="sparkles" size={20} tone="brand" />
        </View>
      )}
      <View style={styles.words}>
        <Text step="listTitle" numberOfLines={1}>
          {name || t('session_details_accessibility')}
        </Text>
        {about ? (
          <Text step="metadata" tone="secondary" numberOfLines={1}>
            {about}
          </Text>
        ) : null}
        {!isNamedAgent && details.workDir ? (
          <MiddleEllipsisText step="metadata" tone="muted">
            {details.workDir}
          </MiddleEllipsisText>
        ) : null}
      </View>
    </>
  );
  if (!onPress) {
    return (
      <View style={styles.card} testID="session-summary">
        {content}
      </View>
    );
  }
  return (
    <Pressable
      role="button"
      onPress={onPress}
      style={({ pressed }) => [styles.card, pressed && styles.pressed]}
      testID="session-summary"
    >
      {content}
      <Icon name="chevron-forward" size={18} tone="tertiary" />
    </Pressable>
  );
}

const useStyles = themedStyles((colors) => ({
  card: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingHorizontal: 16,
    paddingVertical: 14,
    borderRadius: 14,
    backgroundColor: colors.groupedSurface,
  },
  pressed: { backgroundColor: colors.surfaceHover },
  mark: {
    width: PICTURE_SIZE,
    height: PICTURE_SIZE,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 12,
    backgroundColor: colors.brandLight,
  },
  words: { flex: 1, gap: 2 },
}));
