import { type Href, Redirect, useFocusEffect } from 'expo-router';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import {
  getDesktopAccountRuntimeState,
  subscribeDesktopAccountRuntimeState,
  useDesktopAccountSync,
} from '@/desktop/bridge/desktopAccountActions';
import { createFirstPage } from '@/desktop/shell/firstPage';
import { readDesktopCrashRecoveryRoute } from '@/desktop/window/place/crashRecovery';
import {
  isDesktopWorkspaceRoot,
  resolveDesktopRecoveryHref,
} from '@/desktop/window/place/recoveryHref';
import { desktopShellWindowState } from '@/desktop/window/windowState/windowState';
import { useListAnswer } from '@/model/account/listAnswers';
import { useAuthStore } from '@/service/sign-in/authStore';
import { UnknownList } from '@/ui/status/UnknownList';
import { useModel } from '@/ui/useModel';

/** The root page: redirects to the account's last place, or to its latest session. */
export function DesktopHomeRoute() {
  const accountId = useAuthStore((state) => state.user?.id ?? '');
  const [remembered] = useState(() => rememberedPlace(accountId));
  return remembered ? <Redirect href={remembered} /> : <FirstPage accountId={accountId} />;
}

function rememberedPlace(accountId: string): Href | null {
  const place = resolveDesktopRecoveryHref(
    desktopShellWindowState.get(accountId).href,
    readDesktopCrashRecoveryRoute(accountId),
  );
  return place && !isDesktopWorkspaceRoot(place) ? (place as Href) : null;
}

const host = {
  getState: getDesktopAccountRuntimeState,
  subscribe: subscribeDesktopAccountRuntimeState,
};

/** Used when no place is remembered. */
function FirstPage({ accountId }: { accountId: string }) {
  const { t } = useTranslation();
  const [{ href }, page] = useModel(() => createFirstPage(accountId, host), [accountId]);
  useFocusEffect(page.focus);
  const answer = useListAnswer('machines', 'projects', 'sessions');
  const { error } = useDesktopAccountSync();
  if (href) return <Redirect href={href} />;
  const known = answer === 'answered' ? 'awaited' : answer;
  return (
    <UnknownList
      answer={error ? 'failed' : known}
      failure={t('project_sessions_load_failed_title')}
    />
  );
}
