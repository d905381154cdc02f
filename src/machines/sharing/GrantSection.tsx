import { useTranslation } from 'react-i18next';
import { View } from 'react-native';
import { describeGrant } from '@/machines/sharing/describeGrant';
import type { MachineGrant } from '@/model/machine/machineGrant';
import { confirm } from '@/platform/dialogs';
import { Icon } from '@/ui/Icon';
import { AccessibleButton } from '@/ui/input/AccessibleButton';
import { Row } from '@/ui/list/Row';
import { Section } from '@/ui/list/Section';
import { RoomIdentityAvatar } from '@/ui/picture/Avatar';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';

const PICTURE_SIZE = 38;

interface Revoking {
  machineName: string;
  onRevoke(grantId: string): void;
}

interface Props extends Revoking {
  kind: 'people' | 'pending';
  grants: readonly MachineGrant[];
  revokingIds: readonly string[];
}

export function GrantSection({ kind, grants, revokingIds, ...revoking }: Props) {
  const styles = useStyles();
  const { t } = useTranslation();
  return (
    <Section title={t(`machine_share_${kind}_title`)} testID={`machine-share-${kind}`}>
      {grants.map((grant) => (
        <GrantRow
          key={grant.id}
          grant={grant}
          busy={revokingIds.includes(grant.id)}
          {...revoking}
        />
      ))}
      {grants.length === 0 && (
        <Text step="secondary" tone="muted" style={styles.empty}>
          {t(`machine_share_${kind}_empty`)}
        </Text>
      )}
    </Section>
  );
}

function GrantRow(props: Revoking & { grant: MachineGrant; busy: boolean }) {
  const { grant, busy, machineName } = props;
  const styles = useStyles();
  const { t } = useTranslation();
  const { redeemed, granteeAvatar: picture } = grant;
  const words = describeGrant(grant, machineName, t);
  const avatar = picture && {
    smallUrl: picture.thumbUrl,
    mediumUrl: picture.originalUrl,
    version: picture.version,
  };

  async function askToRevoke() {
    const isConfirmed = await confirm({
      title: words.question,
      message: words.consequence,
      confirmLabel: words.revoke,
      cancelLabel: t('cancel'),
      destructive: true,
    });
    if (isConfirmed) props.onRevoke(grant.id);
  }

  return (
    <Row
      leading={
        <View style={styles.picture}>
          {redeemed ? (
            <RoomIdentityAvatar name={words.name} avatar={avatar} size={PICTURE_SIZE} />
          ) : (
            <Icon name="time-outline" size={20} tone="secondary" />
          )}
        </View>
      }
      title={words.name}
      titleLines={2}
      detail={words.expiry}
      busy={busy}
      trailing={
        !busy && (
          <AccessibleButton
            accessibilityLabel={words.revoke}
            hitSlop={8}
            onPress={askToRevoke}
            style={({ pressed }) => [styles.action, pressed && styles.pressed]}
          >
            <Text step="compactAction" tone="error" style={styles.actionText}>
              {words.revoke}
            </Text>
          </AccessibleButton>
        )
      }
    />
  );
}

const useStyles = themedStyles((colors) => ({
  empty: { paddingHorizontal: 16, paddingVertical: 18 },
  picture: {
    width: PICTURE_SIZE,
    height: PICTURE_SIZE,
    marginRight: 4,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: PICTURE_SIZE / 2,
    backgroundColor: colors.surfaceHover,
  },
  action: { maxWidth: '30%', minHeight: 36, justifyContent: 'center' },
  actionText: { textAlign: 'right' },
  pressed: { opacity: 0.5 },
}));
