import { isDesktopWorkspaceRoot } from '@/desktop/window/place/recoveryHref';

interface Seen {
  accountId: string;
  pathname: string;
  projectKey: string;
}

/**
 * Decides when the sidebar has to open the active project: after each navigation to a project. The redirect
 * from the root page at the start does not count, because the remembered scroll offset is restored then.
 */
export class DesktopSidebarProjectReveal {
  private seen: Seen | null = null;
  private pending = false;

  /** Returns true once after each navigation, as soon as the project is listed. */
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
