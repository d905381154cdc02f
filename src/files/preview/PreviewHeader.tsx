import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { visibleName } from '@/model/text/visibleText';
import { HeaderBackButton } from '@/ui/frame/HeaderBackButton';
import { HeaderIconButton } from '@/ui/frame/HeaderIconButton';
import { Icon } from '@/ui/Icon';
import { AccessibleButton } from '@/ui/input/AccessibleButton';
import { Text } from '@/ui/Text';
import { HeadEllipsisText } from '@/ui/text/HeadEllipsisText';
import { secondarySurface } from '@/ui/theme/secondarySurface';
import { themedStyles } from '@/ui/theme/themedStyles';

interface Props {
  name: string;
  /** The second line. It is cut if it is too long. */
  detail?: string;
  /** The end of the second line, which is never cut. */
  suffix?: string;
  closeIcon?: 'chevron-back' | 'close';
  onClose: () => void;
  onDownload?: () => void;
  /** Shown in the download button during a download. */
  progress?: ReactNode;
}

/** The header of a file that fills the screen. */
export function PreviewHeader(props: Props) {
  const { detail, suffix, onClose, onDownload, progress } = props;
  const { t } = useTranslation();
  const styles = useStyles();
  return (
    <View style={styles.bar}>
      {props.closeIcon === 'close' ? (
        <HeaderIconButton
          icon="close"
          label={t('close')}
          onPress={onClose}
          testID="preview-close"
        />
      ) : (
        <HeaderBackButton onPress={onClose} testID="preview-close" />
      )}
      <View style={styles.words}>
        <Text role="heading" step="navigationTitle" numberOfLines={1} testID="preview-name">
          {visibleName(props.name)}
        </Text>
        {detail ? (
          <View style={styles.line} testID="preview-path">
            <HeadEllipsisText step="metadata" tone="muted" style={styles.detail}>
              {detail}
            </HeadEllipsisText>
            {suffix ? (
              <Text step="metadata" tone="muted" style={styles.suffix}>
                {` · ${suffix}`}
              </Text>
            ) : null}
          </View>
        ) : null}
      </View>
      {onDownload && (
        <AccessibleButton
          accessibilityLabel={t('download')}
          busy={!!progress}
          onPress={onDownload}
          style={({ pressed }) => [styles.download, pressed && styles.pressed]}
          testID="preview-download"
        >
          {progress || (
            <View style={styles.round}>
              <Icon name="download-outline" size={20} />
            </View>
          )}
        </AccessibleButton>
      )}
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  bar: {
    minHeight: 56,
    flexDirection: 'row',
    alignItems: 'center',
    borderBottomWidth: StyleSheet.hairlineWidth,
    borderBottomColor: colors.border,
  },
  words: { flex: 1, paddingRight: 8 },
  line: { flexDirection: 'row' },
  detail: { flexShrink: 1 },
  suffix: { flexShrink: 0 },
  download: { minWidth: 60, height: 48, alignItems: 'center', justifyContent: 'center' },
  round: {
    width: 36,
    height: 36,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 18,
    ...secondarySurface(colors),
  },
  pressed: { opacity: 0.4 },
}));
