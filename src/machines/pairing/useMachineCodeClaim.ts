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

/** Nobody expects a room while adding a machine, so the app asks before it opens one. */
async function openInvitation(link: InvitationLink): Promise<void> {
  const { t } = i18n;
  const isWanted =
    link.kind === 'share' ||
    (await confirm({
      title: t('setup_room_link'),
      message: t('setup_room_link_hint'),
      confirmLabel: t('confirm'),
      cancelLabel: t('cancel'),
    }));
  if (!isWanted) return;
  const href = invitationHref(link);
  router.navigate(typeof href === 'string' ? `${href}?from=add-machine` : href);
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
