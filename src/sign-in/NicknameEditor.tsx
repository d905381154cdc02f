import { useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, Text, TextInput, View } from 'react-native';
import type { NicknamePrompt } from '@/service/nicknameSetup';
import { AccessibleButton } from '@/ui/AccessibleButton';
import { BottomSheet } from '@/ui/BottomSheet';
import { useTheme } from '@/ui/theme';
import { mobileTypography } from '@/ui/typography';

type Failure = 'first_login_name_required' | 'nickname_save_failed';

export function NicknameEditor({ prompt }: { prompt: NicknamePrompt }) {
  const { t } = useTranslation();
  const { colors } = useTheme();
  const [name, setName] = useState(prompt.name);
  const [failure, setFailure] = useState<Failure | null>(null);
  const [saving, setSaving] = useState(false);
  // Two quick presses come before the first one's state is drawn.
  const running = useRef(false);

  const save = async () => {
    if (running.current) return;
    const chosen = name.replace(/\s+/g, ' ').trim();
    if (!chosen) return setFailure('first_login_name_required');
    running.current = true;
    setSaving(true);
    setFailure(null);
    try {
      await prompt.save(chosen);
      prompt.finish();
    } catch {
      setFailure('nickname_save_failed');
    } finally {
      running.current = false;
      setSaving(false);
    }
  };

  return (
    <BottomSheet isOpen onClose={prompt.finish} title={t('first_login_name_title')}>
      <View style={styles.body}>
        <Text style={[mobileTypography.secondary, { color: colors.textSecondary }]}>
          {t('first_login_name_body')}
        </Text>
        <View>
          <Text style={[mobileTypography.metadata, styles.label, { color: colors.textSecondary }]}>
            {t('profile_nickname')}
          </Text>
          <TextInput
            value={name}
            onChangeText={(text) => {
              setName(text);
              setFailure(null);
            }}
            maxLength={40}
            selectTextOnFocus
            returnKeyType="done"
            onSubmitEditing={save}
            editable={!saving}
            accessibilityLabel={t('profile_nickname')}
            style={[
              mobileTypography.body,
              styles.input,
              {
                color: colors.text,
                backgroundColor: colors.surface,
                borderColor: failure ? colors.error : colors.border,
              },
            ]}
            testID="nickname-input"
          />
          {failure ? (
            <Text
              accessibilityRole="alert"
              style={[mobileTypography.metadata, styles.hint, { color: colors.errorText }]}
              testID="nickname-error"
            >
              {t(failure)}
            </Text>
          ) : null}
          <Text style={[mobileTypography.metadata, styles.hint, { color: colors.textMuted }]}>
            {t('nickname_skip_hint', { name: prompt.name })}
          </Text>
        </View>
        <AccessibleButton
          busy={saving}
          onPress={save}
          style={[styles.button, { backgroundColor: colors.brand }]}
          testID="nickname-save"
        >
          <Text style={[mobileTypography.sectionTitle, { color: '#ffffff' }]}>
            {t(saving ? 'nickname_saving' : 'first_login_name_continue')}
          </Text>
        </AccessibleButton>
        <AccessibleButton onPress={prompt.finish} style={styles.button} testID="nickname-skip">
          <Text style={[mobileTypography.compactAction, { color: colors.textSecondary }]}>
            {t('nickname_skip')}
          </Text>
        </AccessibleButton>
      </View>
    </BottomSheet>
  );
}

const styles = StyleSheet.create({
  body: { gap: 16, paddingHorizontal: 20, paddingBottom: 12 },
  label: { marginBottom: 8 },
  hint: { marginTop: 8 },
  input: { minHeight: 52, paddingHorizontal: 16, borderWidth: 1, borderRadius: 12 },
  button: { minHeight: 48, alignItems: 'center', justifyContent: 'center', borderRadius: 12 },
});
