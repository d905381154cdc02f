/** Downloads, file previews, images and the privacy policy. */
export const enDocsPart2 = {
  // Downloads
  download: 'Download',
  download_started: 'Started downloading {{name}}',
  download_started_browser:
    'Sent {{name}} to the browser download manager (location follows browser settings)',
  download_saved_to_selected_location: '{{name}} was saved to the selected location',
  download_saved_to_downloads: '{{name}} was saved to Downloads',
  download_opened_save_sheet: 'Opened the system save sheet for {{name}}',
  download_canceled: 'Canceled downloading {{name}}',
  download_failed: 'Download failed: {{name}}',
  download_failed_with_reason: 'Download failed: {{name}} ({{reason}})',
  creating_zip: 'Creating ZIP for {{name}}…',
  folder_download_failed: 'Folder download failed',
  folder_download_requires_update:
    'This machine needs a newer Vantorel CLI to download folders as ZIP files.',

  // Markdown and PDF
  download_markdown_format_title: 'Download Markdown',
  download_markdown_format_message: 'Choose how to download {{name}}.',
  download_markdown_source: 'Markdown source',
  export_pdf: 'Export PDF',
  exporting_pdf: 'Exporting PDF for {{name}}…',
  export_pdf_failed: 'PDF export failed',
  pdf_setup_required_title: 'PDF export needs setup',
  pdf_setup_required_message:
    '{{name}} needs a PDF export component on this machine. Vantorel can download a managed Chromium browser without sudo, then retry.',
  pdf_setup_auto_repair: 'Auto repair',
  pdf_setup_repairing: 'Installing PDF export component…',
  pdf_setup_repair_failed: 'Failed to install PDF export component',

  // File panel and preview
  insert_ref: 'Insert @ref',
  file_too_large_preview: 'File too large to preview ({{size}})',
  preview_not_supported: 'Cannot preview this file type',
  show_hidden_files: 'Show hidden files',
  hide_hidden_files: 'Hide hidden files',
  edit_markdown: 'Edit Markdown',
  preview_mode: 'Preview',
  markdown_editing: 'Editing Markdown',
  file_saved: 'Saved {{name}}',
  file_save_failed: 'Failed to save file',

  // File references and edits of selected text
  file_ref_inserted: 'Referenced {{name}}',
  file_selection_quote_inserted: 'Inserted quote: {{name}}',
  file_ai_sent: 'Sent AI edit for {{name}}',
  file_ai_improve: 'Improve',
  file_ai_formal: 'Formal',
  file_ai_shorter: 'Shorter',
  file_ai_longer: 'Expand',
  file_ai_translate_zh: 'To Chinese',
  file_ai_translate_en: 'To English',
  file_ai_summarize: 'Summarize',

  // Images and screenshots
  image_options: 'Image',
  view_image: 'View Full Image',
  image_saved_to_library: '{{name}} was saved to Photos',
  image_save_failed: 'Failed to save image: {{name}}',
  media_saved_to_library: 'Saved to Photos',
  media_save_permission_denied: 'Photos access is required to save images or videos',
  long_screenshot_failed_title: 'Screenshot Failed',
  long_screenshot_failed_message:
    'This conversation could not be rendered as an image. Try again later.',

  // Machine shared for viewing
  view_only_hint: 'This machine is view-only',

  // Badge of a conversation linked to a chat service
  manager_external_provider_wecom: 'WeCom',
  manager_external_provider_feishu: 'Feishu',
  manager_external_provider_wechat_rpa_short: 'WeChat',

  // Privacy policy
  privacy_title: 'Privacy Policy',
  privacy_updated: 'Last updated and effective: September 17, 2026',
} as const;
