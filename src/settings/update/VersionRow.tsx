import { type ReactNode, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { Row } from '@/ui/list/Row';
import { Text } from '@/ui/Text';
import { metrics, rowTextStart } from '@/ui/theme/metrics';

interface Props {
  /** The version, if it is known, or a short text about the update that is due. */
  value: string | undefined;
  isDue: boolean;
  mark?: ReactNode;
  /** Shown when the row is unfolded, above the buttons in `children`. */
  message: string;
  children: ReactNode;
  startsOpen?: boolean;
  onUnfold?(): void;
}

/** The row of the app's version. Unfolded, it shows a message and the buttons for an update. */
export function VersionRow({ value, isDue, mark, message, children, ...folding }: Props) {
  const { t } = useTranslation();
  const [expanded, setExpanded] = useState(!!folding.startsOpen);

  function toggle() {
    setExpanded(!expanded);
    if (!expanded) folding.onUnfold?.();
  }

  return (
    <>
      <Row
        icon="arrow-down-circle-outline"
        title={t('app_version')}
        mark={mark}
        value={value}
        valueWraps
        valueTone={isDue ? 'warning' : 'secondary'}
        expanded={expanded}
        onPress={toggle}
        testID="settings-version"
      />
      {expanded && (
        <View style={styles.details}>
          <Text step="metadata" tone="secondary" aria-live="polite">
            {message}
          </Text>
          <View style={styles.actions}>{children}</View>
        </View>
      )}
    </>
  );
}

const styles = StyleSheet.create({
  details: {
    gap: 12,
    paddingLeft: rowTextStart,
    paddingRight: metrics.row.inset,
    paddingBottom: 16,
  },
  actions: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
});
