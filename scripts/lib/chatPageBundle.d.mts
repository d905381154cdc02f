export function keepChatPageBundleFresh(): void;
