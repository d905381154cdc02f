/** Chat text size and the image gallery. */
export const enChatPreferences = {
  // Text size
  chat_font_size: 'Chat text size',
  chat_font_small: 'Small',
  chat_font_medium: 'Medium (default)',
  chat_font_large: 'Large',
  chat_font_preview_event: 'Assistant joined the group.',
  chat_font_preview_question: 'Show me today’s progress.',
  chat_font_preview_author: 'AI assistant',
  chat_font_preview_answer:
    'Today’s progress is ready. Choose a comfortable text size to make every message easier to read.',
  chat_font_scope:
    'Applies to messages and composing, respects system text size, and is saved only on this device.',
  chat_font_save_failed: 'Applied, but could not save. Select a size again to retry.',

  // Image gallery
  image_gallery_previous: 'Previous image',
  image_gallery_next: 'Next image',
  image_gallery_position: 'Image {{current}} of {{total}}',
} as const;
