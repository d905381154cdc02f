import { isDesktopWorkspaceRoot } from '@/desktop/window/place/recoveryHref';

interface Seen {
  accountId: string;
  pathname: string;
  projectKey: string;
}

/**
 * Tells when the sidebar has to open the active project: after each navigation to one, but not when
 * the start leads from the workspace's root to the remembered place, whose scroll offset comes back.
 */
export class DesktopSidebarProjectReveal {
  private seen: Seen | null = null;
  private pending = false;

  /** True once for each reveal, as soon as the list has the project. */
  take(accountId: string, pathname: string, key: string | null, isKnown: boolean): boolean {
    const projectKey = key ?? '';
    const { seen } = this;
    if (seen?.accountId !== accountId) {
      this.pending = false;
      this.seen = { accountId, pathname, projectKey };
    } else if (seen.pathname !== pathname) {
      this.pending = !isDesktopWorkspaceRoot(seen.pathname);
      this.seen = { accountId, pathname, projectKey };
    } else if (projectKey) {
      if (seen.projectKey && seen.projectKey !== projectKey) this.pending = true;
      seen.projectKey = projectKey;
    }
    if (!projectKey || !isKnown || !this.pending) return false;
    this.pending = false;
    return true;
  }
}
