/*
 * Lists an agent's capabilities in a sheet and reports the one that is chosen. The picker model
 * owns the state: whether the sheet is open, the list, the loading flag and the failure. The sheet
 * subscribes to it and sends closing, refreshing and dismissing back to it. A press on a row
 * starts closing the sheet and calls `onSelect` at once, while `onSelected` waits until the sheet
 * has closed.
 */
import { useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { Pressable, StyleSheet, View } from 'react-native';
import { RefreshButton } from '@/projects/launch/RefreshButton';
import { Icon } from '@/ui/Icon';
import { BottomSheet, type BottomSheetHandle } from '@/ui/modal/BottomSheet';
import { Spinner } from '@/ui/status/Spinner';
import { Toast } from '@/ui/status/Toast';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';
import { useModelState } from '@/ui/useModel';
import type { AgentCapabilities, AgentCapability } from './agentCapabilities';

interface Props {
  picker: AgentCapabilities;
  agentLabel: string;
  onSelect(capability: AgentCapability): void;
  /** Called after a choice, when the sheet has closed. The composer can't take the focus earlier. */
  onSelected?(): void;
}

export function AgentCapabilityPickerSheet({ picker, agentLabel, onSelect, onSelected }: Props) {
  const styles = useStyles();
  const { t } = useTranslation();
  // A failure of null means none. An empty string is still a failure without words of its own, so
  // the toast appears with the general message.
  const { visible, capabilities, loading, failure } = useModelState(picker);
  const sheet = useRef<BottomSheetHandle>(null);

  // Asks the picker for its present state, because `visible` is only as new as the last render.
  // Without the check, a second tap could choose twice.
  const select = (capability: AgentCapability) => {
    // The rows can still be pressed while the sheet slides away.
    if (!picker.getState().visible) return;
    // Only this way of closing passes `onSelected` on. Closing without a choice goes through
    // `picker.close` and doesn't call it.
    sheet.current?.close(onSelected);
    onSelect(capability);
  };

  return (
    <BottomSheet
      ref={sheet}
      isOpen={visible}
      onClose={picker.close}
      title={t('agent_capabilities_title', { agent: agentLabel })}
      closeButtonStyle="icon"
      preferDialogOnWeb
      headerRight={
        <RefreshButton
          label={t('refresh')}
          disabled={loading}
          onPress={picker.refresh}
          testID="capabilities-refresh"
        />
      }
      overlay={
        <Toast
          type="info"
          visible={failure !== null}
          message={failure || t('agent_capabilities_unavailable')}
          onHide={picker.dismissFailure}
        />
      }
    >
      {capabilities.map((capability) => (
        <CapabilityRow key={capability.id} capability={capability} onSelect={select} />
      ))}
      {capabilities.length === 0 && (
        <View style={styles.empty}>
          {loading ? <Spinner /> : <NoCapabilities agent={agentLabel} />}
        </View>
      )}
    </BottomSheet>
  );
}

/**
 * Shown if the list is empty and nothing is loading, so also behind the toast when a failed
 * request has left no list. While a filled list is refreshed, its rows stay in place of the
 * spinner.
 */
function NoCapabilities({ agent }: { agent: string }) {
  const { t } = useTranslation();
  return (
    <>
      <Icon name="cube-outline" size={36} tone="tertiary" />
      <Text step="sectionTitle" centred>
        {t('agent_capabilities_empty')}
      </Text>
      <Text step="secondary" tone="secondary" centred>
        {t('agent_capabilities_empty_desc', { agent })}
      </Text>
    </>
  );
}

/**
 * The whole row is one button. Its spoken label joins name and invocation, such as "Review
 * /review".
 */
function CapabilityRow(props: Pick<Props, 'onSelect'> & { capability: AgentCapability }) {
  // An empty description must become null, since a `View` can't hold a bare string, not even an
  // empty one. `source` is part of a translation key, so each of its values needs a text under
  // `agent_capability_source_`.
  const { id, name, invocation, description, kind, source } = props.capability;
  const styles = useStyles();
  const { t } = useTranslation();
  // Only plugin skills get the cube. Every other kind, also one added later, gets the flash.
  const icon = kind === 'plugin_skill' ? 'cube-outline' : 'flash-outline';
  return (
    <Pressable
      role="button"
      accessibilityLabel={`${name} ${invocation}`}
      onPress={() => props.onSelect(props.capability)}
      style={({ pressed }) => [styles.row, pressed && styles.pressed]}
      testID={`capability-${id}`}
    >
      <View style={styles.plate}>
        <Icon name={icon} size={18} tone="brand" />
      </View>
      <View style={styles.words}>
        <View style={styles.names}>
          <Text step="listTitle" numberOfLines={1} style={styles.name}>
            {name}
          </Text>
          <Text step="metadata" tone="brand" numberOfLines={1} style={styles.badge}>
            {invocation}
          </Text>
        </View>
        {description ? (
          <Text step="secondary" tone="secondary" numberOfLines={2}>
            {description}
          </Text>
        ) : null}
        {source && (
          <Text step="metadata" tone="muted">
            {t(`agent_capability_source_${source}`)}
          </Text>
        )}
      </View>
      <Icon name="add" size={22} tone="secondary" />
    </Pressable>
  );
}

/**
 * Name and invocation share a line if both fit. Otherwise the badge wraps below the name, and the
 * maximum width of 100% cuts either one at the edge. The plate stays at the top of a tall row,
 * while the plus icon is centred.
 */
const useStyles = themedStyles((colors) => ({
  empty: { alignItems: 'center', gap: 10, paddingTop: 96, paddingHorizontal: 24 },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingVertical: 14,
    borderBottomWidth: StyleSheet.hairlineWidth,
    borderColor: colors.border,
  },
  pressed: { opacity: 0.6 },
  plate: {
    width: 36,
    height: 36,
    alignSelf: 'flex-start',
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 10,
    backgroundColor: colors.brandLight,
  },
  words: { flex: 1, gap: 4 },
  names: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: 8, rowGap: 4 },
  name: { maxWidth: '100%' },
  badge: {
    maxWidth: '100%',
    paddingHorizontal: 6,
    paddingVertical: 1,
    borderRadius: 6,
    overflow: 'hidden',
    backgroundColor: colors.brandLight,
  },
}));
