import { BareScreen } from '@/shell/BareScreen';

export default function ChatRoute() {
  return (
    <BareScreen
      testID="chat-screen"
      title="bare_chat_title"
      icon="chatbubble-outline"
      text="bare_chat"
      fallback="/(main)"
    />
  );
}
