import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { View } from 'react-native';
import { DesktopCopyButton } from '@/ui/desktop/DesktopCopyButton';
import { desktopControlMetrics } from '@/ui/desktop/desktopTokens';
import { useDesktopCopy } from '@/ui/desktop/useDesktopCopy';
import { ErrorLine } from '@/ui/status/ErrorLine';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';

interface Props {
  title: string;
  hint: string;
  copyLabel: string;
  /** While it is empty there is nothing to copy. */
  prompt: string;
  /** Stands above the prompt, as a field that it is made from. */
  children?: ReactNode;
}

/** What to tell an AI on a computer. */
export function PromptToCopy({ title, hint, copyLabel, prompt, children }: Props) {
  const styles = useStyles();
  const { t } = useTranslation();
  const [status, copy] = useDesktopCopy(prompt);
  return (
    <View style={styles.block}>
      <View style={styles.heading}>
        <View style={styles.words}>
          <Text role="heading" step="desktop.windowTitle">
            {title}
          </Text>
          <Text step="desktop.metadata" tone="secondary">
            {hint}
          </Text>
        </View>
        <DesktopCopyButton
          label={copyLabel}
          isCopied={status === 'copied'}
          disabled={!prompt}
          onPress={copy}
        />
      </View>
      {children}
      {prompt ? (
        <Text selectable step="desktop.body" tone="secondary" style={styles.prompt}>
          {prompt}
        </Text>
      ) : null}
      <ErrorLine text={status === 'failed' ? t('setup_copy_failed') : ''} />
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  block: { gap: 10 },
  heading: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  words: { flex: 1, minWidth: 0, gap: 2 },
  prompt: {
    padding: 12,
    borderRadius: desktopControlMetrics.radiusControl,
    backgroundColor: colors.surface,
  },
}));
