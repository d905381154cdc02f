import { createElement, useRef } from 'react';
import { StyleSheet, View } from 'react-native';
import type { LockedFrameProps } from './types';
import { useCage } from './useCage';

export function LockedFrame(props: LockedFrameProps) {
  const { scripts, title, background, onError, testID } = props;
  const frame = useRef<HTMLIFrameElement>(null);
  const { document, key, onLoad } = useCage(props, (message) =>
    frame.current?.contentWindow?.postMessage(message, '*'),
  );
  return (
    <View style={[styles.frame, { backgroundColor: background }]} testID={testID}>
      {createElement('iframe', {
        key,
        ref: frame,
        title,
        onError,
        // If the frame were dark, the browser would paint a white background behind the light document.
        style: { border: 0, width: '100%', height: '100%', flex: 1, colorScheme: 'light' },
        srcDoc: document,
        sandbox: scripts ? 'allow-scripts allow-forms' : '',
        onLoad,
      })}
    </View>
  );
}

const styles = StyleSheet.create({ frame: { flex: 1, overflow: 'hidden' } });
