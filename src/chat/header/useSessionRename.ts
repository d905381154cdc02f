import { accountRuntime } from '@/sync/account/accountRuntime';
import { tellFailed } from '@/ui/status/tellFailed';
import { useModel } from '@/ui/useModel';
import { createSessionRename, type SessionRename } from './sessionRename';

/** The model of the dialog that `RenameSessionModal` draws. `open(session)` opens the dialog. */
export function useSessionRename(): SessionRename {
  const [, rename] = useModel(
    () =>
      createSessionRename({
        rename: accountRuntime.renameSession,
        onFailure: (error) => tellFailed('rename_failed', error),
      }),
    [],
    { select: () => null },
  );
  return rename;
}
