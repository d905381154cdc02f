/*
 * Shows a bottom sheet in which a person can keep or change a suggested nickname. The prompt
 * supplies the starting name, the request that saves and the call that ends the step: closing the
 * sheet, skipping and a successful save all lead to prompt.finish. A failed check or request
 * leaves the sheet open with a message, and the typed name stays for another try.
 */
import { useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import type { NicknamePrompt } from '@/service/nicknameSetup';
import { BottomSheet } from '@/ui/BottomSheet';
import { Button } from '@/ui/Button';
import { ErrorLine } from '@/ui/ErrorLine';
import { Field } from '@/ui/Field';
import { Text } from '@/ui/Text';

type Failure = 'first_login_name_required' | 'nickname_save_failed';

export function NicknameEditor({ prompt }: { prompt: NicknamePrompt }) {
  const { t } = useTranslation();
  const [name, setName] = useState(prompt.name);
  // Holds a translation key, not a text, so the message follows the language. The empty-name key
  // also marks the field as invalid, while a failed request shows just the message.
  const [failure, setFailure] = useState<Failure | null>(null);
  const [saving, setSaving] = useState(false);
  // Two quick presses come before the first one's state is drawn.
  const running = useRef(false);

  const save = async () => {
    if (running.current) return;
    // Runs of whitespace become one space and the ends are cut: "  Ann   Lee " is saved as "Ann
    // Lee", and a name made of spaces counts as empty.
    const chosen = name.replace(/\s+/g, ' ').trim();
    // Returns before running is set, so there is nothing to release on this path.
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
      // Needed after a failure too: if running stayed true, the check at the top would ignore
      // later presses.
      running.current = false;
      setSaving(false);
    }
  };

  return (
    <BottomSheet isOpen onClose={prompt.finish} title={t('first_login_name_title')}>
      <View style={styles.body}>
        <Text step="secondary" tone="secondary">
          {t('first_login_name_body')}
        </Text>
        <View style={styles.group}>
          <Field
            label={t('profile_nickname')}
            value={name}
            onChangeText={(text) => {
              setName(text);
              // The message was about the previous text, so typing removes it and the field's
              // invalid mark.
              setFailure(null);
            }}
            invalid={failure === 'first_login_name_required'}
            maxLength={40}
            selectTextOnFocus
            returnKeyType="done"
            onSubmitEditing={save}
            editable={!saving}
            testID="nickname-input"
          />
          <Text step="metadata" tone="muted">
            {t('nickname_skip_hint', { name: prompt.name })}
          </Text>
          <ErrorLine text={failure && t(failure)} testID="nickname-error" />
        </View>
        <View style={styles.group}>
          <Button
            label={t('first_login_name_continue')}
            busy={saving}
            busyLabel={t('nickname_saving')}
            onPress={save}
            testID="nickname-save"
          />
          <Button
            tone="plain"
            pill
            label={t('nickname_skip')}
            onPress={prompt.finish}
            testID="nickname-skip"
          />
        </View>
      </View>
    </BottomSheet>
  );
}

const styles = StyleSheet.create({
  body: { width: '100%', maxWidth: 408, alignSelf: 'center', gap: 24, padding: 8, paddingTop: 24 },
  group: { gap: 8 },
});
