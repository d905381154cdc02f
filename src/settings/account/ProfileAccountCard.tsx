/*
 * Lets the person log out or delete the account from rows that have to be unfolded first. Both
 * ways ask for confirmation and mention drafts that would be lost. Logging out calls `signOut`
 * directly, while a deletion runs in the model from `createAccountDeletion`, whose `deleting`
 * state shows the progress page.
 */
import { useRouter } from 'expo-router';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { View } from 'react-native';
import type { AuthUser } from '@/model/account/authUser';
import { confirm } from '@/platform/dialogs';
import { hasUnsentWords } from '@/storage/documents/unsentWriting';
import { Row } from '@/ui/list/Row';
import { Section } from '@/ui/list/Section';
import { tell } from '@/ui/status/tell';
import { nameFirst } from '@/ui/text/nameFirst';
import { useModel } from '@/ui/useModel';
import { createAccountDeletion } from './accountDeletion';
import { DeletionProgress } from './DeletionProgress';
import { maskPhone } from './maskPhone';
import { signOut } from './signOut';

interface Props {
  user: AuthUser;
  /**
   * Called when the rows have been unfolded. They may be below the edge of the screen, so the screen has to
   * scroll there.
   */
  onUnfolded(): void;
}

/** A row with the account's phone number. Unfolded, it shows "log out" and "delete account". */
export function ProfileAccountCard({ user, onUnfolded }: Props) {
  const { t } = useTranslation();
  const router = useRouter();
  const [open, setOpen] = useState(false);
  const [leaving, setLeaving] = useState(false);
  // `replace` puts the sign-in in the place of this screen, so going back doesn't return to the
  // settings of a deleted account.
  const [{ deleting }, deletion] = useModel(
    () =>
      createAccountDeletion(user.id, {
        tell,
        onLeft: () => router.replace('/(auth)/login'),
      }),
    [user.id, router],
  );
  const cancelLabel = t('cancel');
  const accountName = user.name || (user.phone ? maskPhone(user.phone) : '');
  // A function, so the drafts are looked up when a question is asked and not when the card was
  // last rendered.
  const lossOfDrafts = () => (hasUnsentWords(user.id) ? t('logout_deletes_drafts') : undefined);

  async function requestLogout() {
    const title = t('logout');
    const message = nameFirst(accountName, lossOfDrafts());
    const question = { title, message, cancelLabel, confirmLabel: title };
    if (await confirm({ ...question, destructive: true })) {
      setLeaving(true);
      await signOut(user.id);
    }
  }

  async function requestDeleteAccount() {
    const title = t('account_delete');
    // `filter(Boolean)` drops the part about drafts if there are none, so the text doesn't end in
    // blank lines.
    const losses = [t('account_delete_warning'), lossOfDrafts()].filter(Boolean).join('\n\n');
    const warning = { text: losses, confirmLabel: t('confirm') };
    const last = { text: t('account_delete_confirm'), confirmLabel: title, destructive: true };
    // Asks two questions in turn, and the first refusal ends everything before the deletion
    // starts. Only the second one is marked as destructive.
    for (const { text, ...buttons } of [warning, last]) {
      const message = nameFirst(accountName, text);
      if (!(await confirm({ title, message, cancelLabel, ...buttons }))) return;
    }
    await deletion.deleteAccount();
  }

  // `onLayout` fires once the unfolded rows have a size, so scrolling to the end can reach them.
  // In `onPress` they would not exist yet. The progress page is outside the folded part and
  // doesn't depend on `open`.
  return (
    <Section>
      <Row
        icon="person-outline"
        title={t('settings_account')}
        accessibilityLabel={t('settings_account')}
        value={user.phone && maskPhone(user.phone)}
        valueWraps
        expanded={open}
        onPress={() => setOpen(!open)}
        testID="settings-account"
      />
      {open && (
        <View onLayout={onUnfolded}>
          <Row
            destructive
            icon="log-out-outline"
            title={t('logout')}
            busy={leaving}
            onPress={requestLogout}
            testID="logout"
          />
          <Row
            destructive
            icon="trash-outline"
            title={t('account_delete')}
            onPress={requestDeleteAccount}
            testID="delete-account"
          />
        </View>
      )}
      {deleting && <DeletionProgress />}
    </Section>
  );
}
