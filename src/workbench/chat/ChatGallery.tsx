/*
 * Plays recorded conversations in the chat page, set up by the parameters of the address. The
 * switches keep no state: a press writes to the address, and the gallery draws itself anew from
 * what it reads there. Stage joins the playback, the theme and the handlers into the props of the
 * chat page. It notes the calls of those handlers and publishes a remote control whose inputs take
 * precedence over the other props.
 */
import { router, useLocalSearchParams } from 'expo-router';
import { useEffect, useRef, useState } from 'react';
import { Pressable, ScrollView, View } from 'react-native';
import { ChatWebView } from '@/chat-page/ChatWebView';
import type { ChatWebViewHandle, ChatWebViewProps } from '@/chat-page/chatWebViewProps';
import { chatFontSizes, normalizeChatFontSize } from '@/chat-page/font/chatFont';
import { useChatFontSize } from '@/chat-page/font/useChatFontSize';
import { type Recording, recordings } from '@/chat-page/recorded/recordings';
import { i18n } from '@/i18n/setup';
import { nextLanguage } from '@/model/text/language';
import { Text } from '@/ui/Text';
import { useTheme } from '@/ui/theme/theme';
import { themedStyles } from '@/ui/theme/themedStyles';
import type { ChatRemoteControl } from '@/workbench/chat/remoteControl';
import { usePlayback } from '@/workbench/chat/usePlayback';

/**
 * Parameters of the address. Each has a switch on the page, except `scale=1.2` and `bare=1`, which hides the
 * switches.
 */
type Switches = Partial<
  Record<'recording' | 'theme' | 'lang' | 'font' | 'stream' | 'scale' | 'bare', string>
>;

const empty: Recording = { id: 'empty', title: 'Empty', messages: [], runPhase: 'idle' };
/**
 * The order matters: the first choice is what an address without a known recording shows.
 */
const choices = [...recordings, empty];

/** Recorded conversations, shown in the app's real chat page. */
export function ChatGallery() {
  const switches = useLocalSearchParams<Switches>();
  const { theme, lang, font, scale, bare } = switches;
  const recording = choices.find(({ id }) => id === switches.recording) ?? choices[0] ?? empty;
  // A given parameter decides: '1' streams, and other text, such as '0', does not. Without it, a
  // recording streams if it was caught in the phase streaming_text. Choosing another recording
  // sets the parameter to undefined, so that the new one starts with its own default.
  const streaming = switches.stream
    ? switches.stream === '1'
    : recording.runPhase === 'streaming_text';
  const { isDark, setTheme } = useTheme();
  const styles = useStyles();
  const { size, setSize } = useChatFontSize();
  const [lastCall, setLastCall] = useState('');

  // Carries the address over to the app's settings. A missing parameter leaves its setting as it
  // is, and a theme other than 'dark' counts as light.
  useEffect(() => {
    if (theme) setTheme(theme === 'dark' ? 'dark' : 'light');
    if (lang && lang !== i18n.language) void i18n.changeLanguage(lang);
    if (font) void setSize(normalizeChatFontSize(font));
  }, [theme, lang, font, setTheme, setSize]);

  // The address comes first, so that the EN switch is right at once, while changeLanguage may
  // still be loading.
  const language = lang ?? i18n.language;
  return (
    <View style={styles.page}>
      {!bare && (
        <View style={styles.bar}>
          <ScrollView
            horizontal
            showsHorizontalScrollIndicator={false}
            contentContainerStyle={styles.row}
          >
            {choices.map(({ id, title }) => (
              <Switch
                key={id}
                label={title}
                on={id === recording.id}
                sets={{ recording: id, stream: undefined }}
              />
            ))}
          </ScrollView>
          <View style={styles.row}>
            <Switch label="Dark" on={isDark} sets={{ theme: isDark ? 'light' : 'dark' }} />
            <Switch label="EN" on={language === 'en'} sets={{ lang: nextLanguage(language) }} />
            {chatFontSizes.map((name) => (
              <Switch key={name} label={name} on={name === size} sets={{ font: name }} />
            ))}
            <Switch label="Stream" on={streaming} sets={{ stream: streaming ? '0' : '1' }} />
          </View>
        </View>
      )}
      <Stage
        key={recording.id}
        recording={recording}
        streaming={streaming}
        fontScale={scale ? Number(scale) : undefined}
        onCall={setLastCall}
      />
      {!bare && (
        <Text numberOfLines={1} step="metadata" tone="muted" style={styles.log}>
          {lastCall || 'What the page asks of the screen is shown here.'}
        </Text>
      )}
    </View>
  );
}

/**
 * The gallery uses the recording's id as the key, so another recording mounts a new Stage: inputs
 * set from outside are dropped, and the list of calls starts empty.
 */
function Stage(props: {
  recording: Recording;
  streaming: boolean;
  fontScale?: number;
  onCall: (description: string) => void;
}) {
  const { colors, isDark } = useTheme();
  const playback = usePlayback(props.recording, props.streaming);
  const view = useRef<ChatWebViewHandle>(null);
  const [inputs, setInputs] = useState<Partial<ChatWebViewProps>>({});
  // Made once in a state initializer, so that the object and its calls outlive each new drawing.
  // The view is read through a function because the ref is null until the chat page is mounted.
  const [remote] = useState<ChatRemoteControl>(() => ({
    set: (more) => setInputs((before) => ({ ...before, ...more })),
    view: () => view.current,
    calls: [],
  }));
  // A new Stage puts its own control here, so read the global again after a change of recording
  // instead of keeping the old object.
  useEffect(() => {
    globalThis.chatGallery = remote;
  }, [remote]);

  // Makes a handler that notes its call and returns a fixed answer. For example,
  // noting('linkPress', true) called with 'x' adds ['linkPress', 'x'] to the calls, shows
  // linkPress ["x"] on the page and returns true. Without an answer it returns undefined.
  const noting =
    <Answer,>(handler: string, answer?: Answer) =>
    (...values: unknown[]) => {
      remote.calls.push([handler, ...values]);
      // Scroll states are kept in the calls only. On the page's single line they would push out
      // the call that came before them.
      if (handler !== 'scrollState') props.onCall(`${handler} ${JSON.stringify(values)}`);
      return answer as Answer;
    };

  // Later props win. The inputs of the remote control come last, so set({ isLoading: true })
  // overrides the fixed false, and a handler replaced in this way no longer notes its calls.
  return (
    <ChatWebView
      ref={view}
      {...playback}
      isLoading={false}
      colors={colors}
      isDark={isDark}
      fontScale={props.fontScale}
      onMessagesPresented={noting('messagesPresented')}
      onResourcePress={noting('resourcePress')}
      onSessionPress={noting('sessionPress')}
      onLinkPress={noting('linkPress', true)}
      onImageLongPress={noting('imageLongPress')}
      onResend={noting('resend')}
      onToolDetailRequest={noting('toolDetailRequest')}
      onAttachmentPreviewRequest={async (request, show) => {
        // Only the request is noted, since JSON would write the function show as null.
        noting('attachmentPreviewRequest')(request);
        show(await recordedPreview(props.recording, request.path));
      }}
      onScrollState={noting('scrollState')}
      {...inputs}
    />
  );
}

/** The address of a blob, as the app's preview cache returns it. */
async function recordedPreview({ messages }: Recording, path: string): Promise<string | null> {
  const files = messages.flatMap(({ attachments }) => attachments ?? []);
  const picture = files.find((file) => file.path === path)?.previewData;
  // The stored preview is fetched as an address itself and turned into a blob. The result is null
  // if no attachment has this path, or if the first that has it carries no preview.
  return picture ? URL.createObjectURL(await (await fetch(picture)).blob()) : null;
}

/**
 * Draws what it is told and remembers nothing. A press merges sets into the address, so parameters
 * that it does not name stay, and the new value of on comes back from the gallery.
 */
function Switch({ label, on, sets }: { label: string; on: boolean; sets: Switches }) {
  const styles = useStyles();
  return (
    <Pressable
      role="switch"
      aria-checked={on}
      onPress={() => router.setParams(sets)}
      style={[styles.switch, on && styles.on]}
    >
      <Text step="metadata" tone={on ? 'brand' : 'secondary'}>
        {label}
      </Text>
    </Pressable>
  );
}

const useStyles = themedStyles((colors) => ({
  page: { flex: 1, backgroundColor: colors.bg },
  bar: { gap: 6, paddingVertical: 8, borderBottomWidth: 1, borderColor: colors.border },
  row: { flexDirection: 'row', gap: 6, paddingHorizontal: 12 },
  switch: {
    paddingHorizontal: 10,
    paddingVertical: 6,
    borderRadius: 15,
    backgroundColor: colors.surfaceHover,
  },
  on: { backgroundColor: colors.brandLight },
  log: { paddingHorizontal: 12, paddingVertical: 8, borderTopWidth: 1, borderColor: colors.border },
}));
