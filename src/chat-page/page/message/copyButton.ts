import { escapeHtml } from '@/model/text/escapeHtml';

export function copyButtonHtml(
  className: 'msg-copy-btn' | 'delivery-copy-btn',
  messageId: string,
  label: string,
  text: string,
): string {
  return (
    `<button type="button" class="${className}" data-msg-id="${escapeHtml(messageId)}" ` +
    `data-copy-label="${escapeHtml(label)}" data-copy-text="${escapeHtml(text)}">${escapeHtml(label)}</button>`
  );
}
