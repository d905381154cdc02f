import { router } from 'expo-router';
import { i18n } from '@/i18n/setup';
import {
  type CodeRefusal,
  type InvitationLink,
  invitationHref,
} from '@/machines/pairing/machineCode';
import { createMachineCodeClaim, type MachineCodeCalls } from '@/machines/pairing/machineCodeClaim';
import { confirm } from '@/platform/dialogs';
import { type Outage, outageOf } from '@/service/http/outage';
import { whileSameAccount } from '@/service/sign-in/whileSameAccount';
import { machineAccountClient } from '@/sync/account/clients/machineAccountClient';
import { reloadMachines } from '@/sync/account/reloadMachines';
import { useModel } from '@/ui/useModel';

async function openInvitation(link: InvitationLink): Promise<void> {
  if (link.kind === 'share') {
    // With `from`, this screen closes too when the person accepts the invitation (`leavePairing`).
    router.navigate(`${invitationHref(link)}?from=add-machine`);
    return;
  }
  const { t } = i18n;
  // Nobody expects a room while adding a machine.
  const isWanted = await confirm({
    title: t('setup_room_link'),
    message: t('setup_room_link_hint'),
    confirmLabel: t('confirm'),
    cancelLabel: t('cancel'),
  });
  if (isWanted) router.navigate(invitationHref(link));
}

type Options = Pick<MachineCodeCalls, 'read' | 'onConfirmed' | 'waitsForList'>;

/** `createMachineCodeClaim` with the phone's requests, dialogs and navigation. */
export function useMachineCodeClaim({ read, waitsForList, onConfirmed }: Options) {
  return useModel(
    (inputs: () => Pick<Options, 'onConfirmed'>) =>
      createMachineCodeClaim<CodeRefusal | Outage>({
        read,
        waitsForList,
        claimPair: machineAccountClient.claimPair,
        claimFailure: outageOf,
        reloadMachines,
        isCurrent: whileSameAccount(),
        openInvitation,
        onConfirmed: (claim) => inputs().onConfirmed?.(claim),
      }),
    [read, waitsForList],
    { inputs: { onConfirmed } },
  );
}
