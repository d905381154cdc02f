import { isDesktopWorkspaceRoot } from '@/desktop/window/place/recoveryHref';

interface LastPage {
  accountId: string;
  pathname: string;
  projectKey: string;
}

/**
 * Decides when the sidebar has to open the active project: after each navigation to a project. The first
 * page, and the redirect from the root page, don't count: at the start, the sidebar restores its remembered
 * state.
 */
export class DesktopSidebarProjectReveal {
  private lastPage: LastPage | null = null;
  private pending = false;

  /** Returns true once after each navigation, as soon as the project is listed. */
  take(accountId: string, pathname: string, key: string | null, isKnown: boolean): boolean {
    const projectKey = key ?? '';
    const { lastPage } = this;
    if (lastPage?.accountId !== accountId) {
      this.pending = false;
      this.lastPage = { accountId, pathname, projectKey };
    } else if (lastPage.pathname !== pathname) {
      this.pending = !isDesktopWorkspaceRoot(lastPage.pathname);
      this.lastPage = { accountId, pathname, projectKey };
    } else if (projectKey) {
      // The project can change without the path: all projects have the path "/project", and a session can
      // move.
      if (lastPage.projectKey && lastPage.projectKey !== projectKey) this.pending = true;
      lastPage.projectKey = projectKey;
    }
    if (!projectKey || !isKnown || !this.pending) return false;
    this.pending = false;
    return true;
  }
}
