import { setTimeout as pause } from 'node:timers/promises';
import type { Browser, Page } from 'playwright-core';
import type { PhonePlatform } from '../phone';
import type { Engine } from './engine';
import type { Faults } from './faults';
import { type Foreign, taken } from './realm';
import { SCREEN } from './screen';
import type { ShadowNode, ShadowTree } from './shadowTree';

const VIEW = 'RNCWebView';

interface Source {
  uri?: string;
  html?: string;
  baseUrl?: string;
}

/** Each web view is a page in a browser, in a window of the view's size. */
export function createWebViews(
  platform: PhonePlatform,
  browser: Browser,
  { hasEnded }: Engine,
  tree: ShadowTree,
  faults: Faults,
) {
  const pages = new Map<number, Promise<Page | undefined>>();
  const questions = new Map<number, (mayLoad: boolean) => void>();

  function tell(tag: number, type: string, data: object = {}) {
    const node = tree.latest(tag);
    if (!node || hasEnded()) return;
    const state = { url: 'about:blank', title: '', canGoBack: false, canGoForward: false };
    tree.send(node, type, { loading: false, lockIdentifier: 0, ...state, ...data });
  }

  /** An iPhone asks the app for every page, also for the first. */
  function mayLoad(tag: number, url: string): Promise<boolean> {
    if (platform === 'android') return Promise.resolve(true);
    const lockIdentifier = questions.size + 1;
    return new Promise((resolve) => {
      questions.set(lockIdentifier, resolve);
      tell(tag, 'topShouldStartLoadWithRequest', {
        url,
        lockIdentifier,
        isTopFrame: true,
        navigationType: 'other',
      });
    });
  }

  async function open(node: ShadowNode): Promise<Page | undefined> {
    const { tag, props } = node;
    const source = taken<Source>(props.newSource);
    const url = source.uri ?? source.baseUrl ?? 'about:blank';
    if (!(await mayLoad(tag, url))) return undefined;
    const { width, height } = tree.layoutOf(tree.latest(tag) ?? node)?.frame ?? SCREEN;
    const context = await browser.newContext({
      viewport: { width: Math.ceil(width) || 1, height: Math.ceil(height) || 1 },
      javaScriptEnabled: props.javaScriptEnabled ?? true,
    });
    const page = await context.newPage();
    if (props.messagingEnabled) {
      await page.exposeFunction('postToApp', (data: string) => tell(tag, 'topMessage', { data }));
      await page.addInitScript(() => {
        const { postToApp } = window as unknown as { postToApp(text: string): void };
        Object.assign(window, { ReactNativeWebView: { postMessage: postToApp } });
      });
    }
    page.on('pageerror', (error) => faults.add('An uncaught error in a web view', error));
    tell(tag, 'topLoadingStart', { url, loading: true, navigationType: 'other' });
    if (source.uri) await page.goto(source.uri);
    else await page.setContent(source.html ?? '');
    if (props.injectedJavaScript) await page.evaluate(props.injectedJavaScript);
    tell(tag, 'topLoadingProgress', { url, progress: 1 });
    tell(tag, 'topLoadingFinish', { url });
    return page;
  }

  /** One after the other, as the system's own queue does. */
  function next(tag: number, step: (page: Page) => Promise<unknown>) {
    const before = pages.get(tag);
    if (!before) return;
    pages.set(
      tag,
      before.then(async (page) => {
        if (page && !page.isClosed()) await step(page).catch(() => {});
        return page;
      }),
    );
  }

  return {
    /** After each change of the tree: opens what is new and closes what is gone. */
    follow() {
      const present = new Set<number>();
      for (const { node } of tree.all()) {
        if (node.view !== VIEW || !node.props.newSource) continue;
        present.add(node.tag);
        if (pages.has(node.tag)) continue;
        const opened = open(node).catch((error) => {
          if (!hasEnded() && tree.latest(node.tag)) faults.add('A web view', error);
          return undefined;
        });
        pages.set(node.tag, opened);
      }
      for (const [tag, page] of pages) {
        if (present.has(tag)) continue;
        pages.delete(tag);
        void page.then((gone) => gone?.context().close()).catch(() => {});
      }
    },
    answer: (mayLoad: boolean, question: number) => questions.get(question)?.(mayLoad),
    command(tag: number, name: string, args: Foreign[]) {
      if (name === 'injectJavaScript') next(tag, (page) => page.evaluate(args[0]));
      else if (name === 'reload') next(tag, (page) => page.reload());
      else if (name !== 'requestFocus' && name !== 'stopLoading') return false;
      return true;
    },
    pageOf: (tag: number) => pages.get(tag),
    async end() {
      for (const page of pages.values()) {
        const closed = page.then((open) => open?.context().close()).catch(() => {});
        // A busy browser takes its pages along at the end.
        await Promise.race([closed, pause(10_000, undefined, { ref: false })]);
      }
    },
  };
}
