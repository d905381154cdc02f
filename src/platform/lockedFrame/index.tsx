import { createElement, type SyntheticEvent } from 'react';
import { StyleSheet, View } from 'react-native';
import { useFrameKey } from '@/platform/webFrame/useFrameKey';
import { CAGE, cageMessages } from './cage';
import type { LockedFrameProps } from './types';

export function LockedFrame(props: LockedFrameProps) {
  const { html, scripts, title, background, onError, testID } = props;
  const { key } = useFrameKey(html);
  const fill = ({ currentTarget }: SyntheticEvent<HTMLIFrameElement>) => {
    for (const message of cageMessages(html))
      currentTarget.contentWindow?.postMessage(message, '*');
  };
  return (
    <View style={[styles.frame, { backgroundColor: background }]} testID={testID}>
      {createElement('iframe', {
        key,
        title,
        onError,
        // If the frame were dark, the browser would paint a white background behind the light document.
        style: { border: 0, width: '100%', height: '100%', flex: 1, colorScheme: 'light' },
        ...(scripts
          ? { srcDoc: CAGE, sandbox: 'allow-scripts allow-forms', onLoad: fill }
          : { srcDoc: html, sandbox: '' }),
      })}
    </View>
  );
}

const styles = StyleSheet.create({ frame: { flex: 1, overflow: 'hidden' } });
