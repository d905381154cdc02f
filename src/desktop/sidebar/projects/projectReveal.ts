import { isDesktopWorkspaceRoot } from '@/desktop/window/place/recoveryHref';

interface LastPage {
  accountId: string;
  pathname: string;
  projectKey: string;
}

/**
 * Decides when the sidebar has to open the active project: after each navigation to a project. The redirect
 * from the root page at the start does not count, because the remembered scroll offset is restored then.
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
      if (lastPage.projectKey && lastPage.projectKey !== projectKey) this.pending = true;
      lastPage.projectKey = projectKey;
    }
    if (!projectKey || !isKnown || !this.pending) return false;
    this.pending = false;
    return true;
  }
}
