/*
 * Picks the steps to show from the route's `mode` and surrounds them with what the ways of
 * connecting share: reading the machine list, errors, and the way back to a new project. One claim
 * model supplies the state for all modes, so a claimed code, the busy state and the list below
 * stay in step. Reading the list again is triggered by focus, by a press, or by the reload hook
 * after a failed read.
 */
import { router, useFocusEffect, useLocalSearchParams } from 'expo-router';
import { useCallback } from 'react';
import { useTranslation } from 'react-i18next';
import { Pressable, StyleSheet } from 'react-native';
import { CodeSteps } from '@/machines/install/CodeSteps';
import { DesktopSteps } from '@/machines/install/DesktopSteps';
import { ServerSteps } from '@/machines/install/ServerSteps';
import { machineAgentsHref } from '@/machines/machineRoutes';
import { openPairingScanner, type PairingOrigin } from '@/machines/pairing/leavePairing';
import { readInvitationCode, readMachineCode } from '@/machines/pairing/machineCode';
import type { MachineCodeState } from '@/machines/pairing/machineCodeClaim';
import { useMachineCodeClaim } from '@/machines/pairing/useMachineCodeClaim';
import { SetupRow } from '@/machines/setup/SetupRow';
import { SetupText } from '@/machines/setup/SetupText';
import { oneOf } from '@/model/read/fields';
import { joinFacts } from '@/model/text/joinFacts';
import { AppPageHeader } from '@/ui/frame/AppPageHeader';
import { Screen } from '@/ui/frame/Screen';
import { useGoBack } from '@/ui/frame/useGoBack';
import { Row } from '@/ui/list/Row';
import { Section } from '@/ui/list/Section';
import { ErrorLine } from '@/ui/status/ErrorLine';
import { Spinner } from '@/ui/status/Spinner';
import { useReloadOnline } from '@/ui/status/useReloadOnline';

const TITLES = {
  desktop: 'setup_desktop_title',
  server: 'setup_server',
  pair: 'setup_pair',
  share: 'setup_invite',
} as const;

/**
 * "desktop" is absent because it is the fallback for a missing or unknown mode.
 */
const readMode = oneOf('server', 'pair', 'share');

/**
 * Explains how to connect a computer. There are four ways: the desktop app, the command-line client, a
 * pairing code, or an invitation to somebody else's machine.
 */
export function MachineInstallScreen() {
  const { t } = useTranslation();
  const goBack = useGoBack();
  const params = useLocalSearchParams<{ mode?: string; from?: PairingOrigin }>();
  const mode = readMode(params.mode) ?? 'desktop';
  // Only this origin adds the row that leads back to the project.
  const isForProject = params.from === 'create-project';
  // The two kinds of code have different readers, so the mode decides what counts as valid input.
  const [state, { setInput, submit, readMachines }] = useMachineCodeClaim({
    read: mode === 'share' ? readInvitationCode : readMachineCode,
    waitsForList: true,
  });
  // Reads the list each time the screen gains focus, for example on return from another screen.
  // `useCallback` keeps the effect from running again on every render, and `void` keeps the
  // promise from being returned as a cleanup function.
  useFocusEffect(useCallback(() => void readMachines(), [readMachines]));
  // Singles out the one error that reading the list again can clear. For other errors the error
  // line is not pressable, and no reload is set up.
  const hasNoList = state.error === 'setup_refresh_failed';
  useReloadOnline(hasNoList ? readMachines : undefined);
  // Claiming and reading both block the buttons, so neither is started from here while the other
  // runs.
  const busy = state.claiming || state.reading;

  // Pushes this same route with another mode, so going back returns to the server steps. The
  // origin is passed on only for a project; otherwise the row back to it would be lost on the new
  // screen.
  const enterCode = () =>
    router.push({
      pathname: '/(main)/machine-install',
      params: { mode: 'pair', ...(isForProject && { from: params.from }) },
    });

  return (
    <Screen
      grouped
      header={<AppPageHeader title={t(TITLES[mode])} onBack={goBack} />}
      contentStyle={styles.column}
      testID="machine-install-screen"
    >
      {mode === 'desktop' && <DesktopSteps />}
      {mode === 'server' && <ServerSteps onHaveCode={enterCode} />}
      {(mode === 'pair' || mode === 'share') && (
        <CodeSteps
          mode={mode}
          state={state}
          busy={busy}
          onChange={setInput}
          onSubmit={submit}
          onScan={() => openPairingScanner(params.from)}
        />
      )}
      {(mode === 'desktop' || mode === 'server' || state.claimed) && (
        <SetupRow
          title={t('setup_check_connection')}
          icon="refresh"
          disabled={busy}
          onPress={readMachines}
        />
      )}
      {state.confirmed && <SetupText>{t('setup_claim_success')}</SetupText>}
      {busy && <Spinner />}
      <Pressable
        role={hasNoList ? 'button' : undefined}
        disabled={!hasNoList}
        onPress={readMachines}
      >
        <ErrorLine text={state.error && t(state.error)} style={styles.error} />
      </Pressable>
      {mode !== 'share' && <TargetMachines machines={state.machines} claimed={state.claimed} />}
      {mode !== 'share' && isForProject && (
        <SetupRow
          title={t('setup_return_project')}
          onPress={() => router.dismissTo('/(main)/create-project')}
        />
      )}
    </Screen>
  );
}

/** Lists the account's machines. After a code was claimed, only the new machine is listed. */
function TargetMachines({ machines, claimed }: Pick<MachineCodeState, 'machines' | 'claimed'>) {
  const { t } = useTranslation();
  // With machines a and b, a claim of b lists b alone, while a claim without a machine id lists
  // both. A list that has not been read gives no rows, and the "no machine" text waits for a list
  // that was read and is empty.
  const shown = machines?.filter(({ id }) => !claimed?.machineId || id === claimed.machineId) ?? [];
  return (
    <>
      <SetupText>{t('setup_confirm_machine')}</SetupText>
      {shown.length > 0 && (
        <Section>
          {shown.map(({ id, name, os, online }) => (
            <Row
              key={id}
              title={name}
              detail={joinFacts(os, t(online ? 'online' : 'offline'), t('setup_view_ai'))}
              onPress={() => router.navigate(machineAgentsHref(id))}
            />
          ))}
        </Section>
      )}
      {machines?.length === 0 && <SetupText>{t('setup_no_machine')}</SetupText>}
    </>
  );
}

const styles = StyleSheet.create({ column: { gap: 12 }, error: { paddingHorizontal: 4 } });
