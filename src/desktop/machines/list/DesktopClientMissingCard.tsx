/*
 * Offers three ways on when the client is missing: copy a prompt, open the install guide, or check
 * this computer again. Each button passes its action to `run`, which lets one action through at a
 * time and turns its outcome into the single state that selects the labels, the icon and the error
 * line.
 */
import { useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { openDesktopClientInstallGuide } from '@/desktop/machines/add/openInstallGuide';
import { copyText } from '@/platform/clipboard';
import type { DesktopControlBridge } from '@/platform/desktopHost/bridge';
import { PUBLIC_SITE_URL } from '@/service/settings';
import { DesktopMachineAction } from '@/ui/desktop/DesktopMachineAction';
import { Section } from '@/ui/list/Section';
import { ErrorLine } from '@/ui/status/ErrorLine';
import { Text } from '@/ui/Text';

/**
 * One state for the whole card, so a new action also removes the "copied" mark or the error that
 * the last one left.
 */
type ActionState = 'idle' | 'copied' | 'checking' | 'error';

interface Props {
  bridge: DesktopControlBridge;
  /** Reads this computer's state again. */
  onRecheck(): Promise<void>;
}

/** Shown if this computer lacks the client, without which it can't be a machine of the account. */
export function DesktopClientMissingCard({ bridge, onRecheck }: Props) {
  const { t } = useTranslation();
  const [state, setState] = useState<ActionState>('idle');
  // A ref changes at once, whereas state is seen only after the next render. Two quick presses
  // would both get past a check of the state.
  const isRunning = useRef(false);

  async function run(
    action: () => Promise<unknown>,
    { meanwhile = 'idle', after = 'idle' }: { meanwhile?: ActionState; after?: ActionState } = {},
  ) {
    if (isRunning.current) return;
    isRunning.current = true;
    setState(meanwhile);
    // A rejection and a falsy result both count as failure, so an action has to resolve to
    // something truthy to succeed. For the prompt, the state goes from "idle" to "copied", or to
    // "error" if copying fails.
    const isDone = await action().catch(() => false);
    setState(isDone ? after : 'error');
    isRunning.current = false;
  }

  // Turns the end of copying into `true`, whatever `copyText` resolves to. `openGuide` has no such
  // step, so its own result decides.
  const copyPrompt = () => copyText(t('desktop_client_install_prompt')).then(() => true);
  const openGuide = () => openDesktopClientInstallGuide(bridge, `${PUBLIC_SITE_URL}/install.md`);
  // `onRecheck` resolves to nothing, which `run` would take for a failure.
  const recheck = () => onRecheck().then(() => true);

  return (
    <Section testID="desktop-client-missing">
      <View style={styles.body}>
        <Text role="heading" step="desktop.dialogTitle">
          {t('desktop_client_missing_title')}
        </Text>
        <Text step="desktop.body" tone="secondary">
          {t('desktop_client_missing_body')}
        </Text>
        <View style={styles.actions}>
          <DesktopMachineAction
            compact
            primary
            icon={state === 'copied' ? 'checkmark' : undefined}
            label={t(state === 'copied' ? 'copied' : 'desktop_client_copy_for_ai')}
            onPress={() => run(copyPrompt, { after: 'copied' })}
          />
          <DesktopMachineAction
            compact
            label={t('desktop_client_manual_install')}
            onPress={() => run(openGuide)}
          />
          <DesktopMachineAction
            compact
            label={t(state === 'checking' ? 'ai_setup_checking' : 'desktop_client_recheck')}
            onPress={() => run(recheck, { meanwhile: 'checking' })}
          />
        </View>
        <ErrorLine text={state === 'error' ? t('desktop_client_action_failed') : ''} />
      </View>
    </Section>
  );
}

const styles = StyleSheet.create({
  body: { gap: 8, padding: 16 },
  actions: { flexDirection: 'row', flexWrap: 'wrap', gap: 8, marginTop: 4 },
});
