/*
 * Shows a captcha page in a web frame and turns its messages into calls to the owner. The page is
 * built from the app id and posts its results as text, which `readCaptchaMessage` sorts into
 * outcomes. A solved or failed captcha is reported first and then closes the sheet, while the
 * close button ends it without a report.
 */
import { useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { Pressable, View } from 'react-native';
import { WebFrame } from '@/platform/webFrame';
import { CAPTCHA_SCRIPT_URL } from '@/service/settings';
import { buildCaptchaPage, readCaptchaMessage } from '@/sign-in/phone/captchaPage';
import { AppModal } from '@/ui/modal/AppModal';
import { Text } from '@/ui/Text';
import { fixedColors } from '@/ui/theme/fixedColors';
import { themedStyles } from '@/ui/theme/themedStyles';

interface Props {
  visible: boolean;
  appId: string;
  onClose: () => void;
  /**
   * Neither text is empty: a result that lacks one of them counts as closed.
   */
  onVerified: (ticket: string, randstr: string) => void;
  onFailed: () => void;
}

/** The vendor's captcha in a sheet. Each time the sheet opens, a new captcha starts. */
export function TencentCaptchaModal({ visible, ...sheet }: Props) {
  // The sheet is unmounted and not just hidden, which discards the old page together with its
  // frame.
  return visible ? <CaptchaSheet {...sheet} /> : null;
}

function CaptchaSheet({ appId, onClose, onVerified, onFailed }: Omit<Props, 'visible'>) {
  const { t } = useTranslation();
  const styles = useStyles();
  // The page text also contains the current language. The memo keeps it the same while the sheet
  // is open, so a change of language doesn't swap the page in the middle of a captcha.
  const page = useMemo(() => buildCaptchaPage(appId), [appId]);

  const receive = (text: string) => {
    const outcome = readCaptchaMessage(text);
    // `{"ret":2}` ends here, with no callback.
    if (outcome.kind === 'open') return;
    if (outcome.kind === 'solved') onVerified(outcome.ticket, outcome.randstr);
    if (outcome.kind === 'failed') onFailed();
    // Also reached for `closed`, which includes text that can't be parsed, so such a message ends
    // the sheet without a report.
    onClose();
  };

  return (
    <AppModal transparent animationType="slide" onClose={onClose}>
      <View style={styles.overlay}>
        <View style={styles.sheet} testID="captcha-sheet">
          <Pressable
            accessibilityRole="button"
            onPress={onClose}
            style={styles.close}
            testID="captcha-close"
          >
            <Text step="secondary" tone="tertiary">
              {t('close')}
            </Text>
          </Pressable>
          <WebFrame
            foreign
            html={page}
            // The vendor takes people for robots if the page has no address, and recommends this one.
            baseUrl={CAPTCHA_SCRIPT_URL}
            title={t('app_name')}
            onMessage={receive}
            testID="captcha-page"
          />
        </View>
      </View>
    </AppModal>
  );
}

const useStyles = themedStyles((colors) => ({
  overlay: { flex: 1, justifyContent: 'flex-end', backgroundColor: fixedColors.scrim },
  sheet: {
    height: '72%',
    borderTopLeftRadius: 16,
    borderTopRightRadius: 16,
    overflow: 'hidden',
    backgroundColor: colors.groupedSurface,
  },
  close: { alignSelf: 'flex-end', minHeight: 44, justifyContent: 'center', paddingHorizontal: 16 },
}));
