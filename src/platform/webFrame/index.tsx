import { useEffectEvent, useImperativeHandle, useLayoutEffect, useRef } from 'react';
import { StyleSheet, View } from 'react-native';
import { standAside } from '@/platform/fileDrop';
import { type FromFrame, type Picture, picturesIn, type ToFrame } from './frameBridge';
import { replacePageAhead, takePage } from './pageAhead';
import type { WebFrameProps } from './types';
import { useFrameLife } from './useFrameLife';

export { preparePage, replacePageAhead } from './pageAhead';

/** A page that is busy may take a while to say that it is there. */
const ANSWER_MS = 5000;

export function WebFrame(props: WebFrameProps) {
  const { key, restart } = useFrameLife(props.html, props.onGone);
  return <Frame key={key} {...props} onGone={restart} />;
}

function Frame(props: WebFrameProps) {
  const { ref, style, testID } = props;
  const box = useRef<View>(null);
  const port = useRef<MessagePort>(undefined);
  const doubt = useRef<ReturnType<typeof setTimeout>>(undefined);

  const send = (message: ToFrame) => port.current?.postMessage(message);
  const sent = useRef(new Set<string>());
  /** Ends with the last text that has not left yet. */
  const waiting = useRef<Promise<void>>(undefined);

  /** A text waits for its pictures, and those behind it too: they keep their order. */
  function post(text: string): void {
    const news = props.appView ? picturesIn(text).filter((url) => !sent.current.has(url)) : [];
    for (const url of news) sent.current.add(url);
    if (news.length === 0 && !waiting.current) {
      send({ text, pictures: [] });
      return;
    }
    const pictures = Promise.all(news.map(readPicture));
    const turn = Promise.all([pictures, waiting.current]).then(([pictures]) => {
      send({ text, pictures });
      if (waiting.current === turn) waiting.current = undefined;
    });
    waiting.current = turn;
  }
  useImperativeHandle(ref, () => ({
    post,
    inject: (script) => send({ script }),
  }));

  function trust(): void {
    clearTimeout(doubt.current);
    doubt.current = undefined;
  }

  /**
   * A browser tells nobody that a page's process has ended. But while a page lives, what moves over it
   * is for the page alone to hear; so it is asked when the app hears of it.
   */
  const doubtLife = useEffectEvent(({ buttons }: PointerEvent) => {
    if (buttons > 0 || doubt.current) return;
    send({ areYouThere: true });
    doubt.current = setTimeout(() => {
      replacePageAhead();
      props.onGone?.();
    }, ANSWER_MS);
  });

  const receive = useEffectEvent((data: FromFrame, frame: HTMLElement) => {
    const { onMessage, onGone } = props;
    if ('text' in data) onMessage?.(data.text);
    // A browser cannot keep a script from leading its frame away; the page is put back instead.
    else if ('leaving' in data) onGone?.();
    else if ('dragged' in data) standAside(frame);
    else trust();
  });

  const open = useEffectEvent(() => {
    const page = takePage(props.html);
    const { element } = page;
    element.title = props.title;
    if (props.playsMedia) element.allow = 'autoplay *; fullscreen *';
    const frame = box.current as unknown as HTMLElement;
    // Added in the usual way, a page that runs already would start again.
    if (element.isConnected) frame.moveBefore(element, null);
    else frame.append(element);
    void page.port.then((opened) => {
      port.current = opened;
      opened.onmessage = ({ data }) => receive(data, element);
      element.onpointermove = (event) => doubtLife(event);
    });
    return () => {
      trust();
      page.close();
    };
  });
  useLayoutEffect(() => open(), []);

  return <View ref={box} style={[styles.frame, style]} testID={testID} />;
}

/** A picture that is gone becomes an empty one, which the page shows as such. */
const readPicture = (url: string): Promise<Picture> =>
  fetch(url)
    .then((response) => response.blob())
    .catch(() => new Blob())
    .then((blob) => ({ url, blob }));

const styles = StyleSheet.create({ frame: { flex: 1, overflow: 'hidden' } });
