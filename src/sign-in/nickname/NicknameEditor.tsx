/*
 * Asks for a nickname in a sheet. The model made from the prompt holds the typed name, the saving
 * flag and the failure; the field and the save button show these and call the model's `save`.
 * Closing the sheet and skipping call `prompt.finish` directly, so neither sends the typed name.
 * After a successful save, the model calls `prompt.finish` itself.
 */
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { hasFinePointer } from '@/platform/browserPage';
import type { NicknamePrompt } from '@/service/sign-in/nicknameSetup';
import { createNicknameForm } from '@/sign-in/nickname/nicknameForm';
import { Button } from '@/ui/input/Button';
import { Field } from '@/ui/input/Field';
import { BottomSheet } from '@/ui/modal/BottomSheet';
import { ErrorLine } from '@/ui/status/ErrorLine';
import { Text } from '@/ui/Text';
import { useModel } from '@/ui/useModel';

export function NicknameEditor({ prompt }: { prompt: NicknamePrompt }) {
  const { t } = useTranslation();
  // The prompt is the model's dependency, because the form copies `prompt.name` only once, when it
  // is created.
  const [{ name, saving, failure }, form] = useModel(() => createNicknameForm(prompt), [prompt]);

  // The field can't be edited during a save, so the text on the screen stays the one that was
  // submitted. Only a missing name marks the field as invalid; a failed save shows just the error
  // line, as the name itself may be fine. The skip hint uses `prompt.name` and not the typed
  // `name`, since skipping discards what was typed.
  return (
    <BottomSheet
      isOpen
      preferDialogOnWeb
      staysOpen
      onClose={prompt.finish}
      title={t('first_login_name_title')}
    >
      <View style={styles.body}>
        <Text step="secondary" tone="secondary">
          {t('first_login_name_body')}
        </Text>
        <View style={styles.group}>
          <Field
            // On a touch screen, the field gets the focus only from a tap, which also selects the name and
            // opens the keyboard.
            autoFocus={hasFinePointer()}
            label={t('profile_nickname')}
            value={name}
            onChangeText={form.setName}
            invalid={failure === 'first_login_name_required'}
            maxLength={40}
            selectTextOnFocus
            returnKeyType="done"
            onSubmitEditing={form.save}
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
            onPress={form.save}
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
