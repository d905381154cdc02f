/** A project’s files, and the attachments of a message. */
export const files = {
  // The file panel
  file_browser: 'File Browser',
  project_files: 'Project Files',
  project_files_offline: 'Machine is offline. Reconnect to retry.',
  project_files_permission: 'You do not have permission to read this project’s files.',
  tree_view: 'Tree view',
  show_hidden_files: 'Show hidden files',
  hide_hidden_files: 'Hide hidden files',
  empty_dir: '(Empty directory)',
  no_files: 'No files in this directory',
  file_action_download: 'Download {{name}}',
  file_action_reference: 'Reference {{name}}',
  file_action_rename: 'Rename {{name}}',
  file_name_taken: '{{name}} already exists',

  // Preview
  project_file_preview: 'Project file preview',
  project_file_preview_loading: 'Reading file securely…',
  project_file_preview_error: 'Failed to preview file',
  preview_mode: 'Preview',
  preview_not_supported: 'Cannot preview this file type',
  file_characters_unreadable: 'Some characters can’t be read',
  file_may_have_changed: 'This file may have changed',
  file_too_large: 'File too large ({{max}} at most)',
  file_too_large_preview: 'File too large to preview ({{size}})',

  // Editing
  edit_markdown: 'Edit Markdown',
  markdown_editing: 'Editing Markdown',
  file_saved: 'Saved {{name}}',
  file_save_failed: 'Failed to save file',
  file_not_editable: '{{name}} cannot be edited: it is not UTF-8 text',
  file_changed_during_edit: 'This file has changed on the machine',
  file_changed_meanwhile:
    '{{name}} has changed on the machine since you began to edit it. Which version should stay?',
  file_deleted_meanwhile:
    '{{name}} is no longer on the machine. Keep your version and save it there again?',
  file_keep_mine: 'Keep mine',
  file_take_new: 'Use the new one',

  // References and selected text
  insert_ref: 'Insert @ref',
  file_ref_inserted: 'Referenced {{name}}',
  file_selection_quote: 'Quote selection',
  file_selection_quote_inserted: 'Inserted quote: {{name}}',
  file_ai_improve: 'Improve',
  file_ai_formal: 'Formal',
  file_ai_shorter: 'Shorter',
  file_ai_longer: 'Expand',
  file_ai_translate_zh: 'To Chinese',
  file_ai_translate_en: 'To English',
  file_ai_summarize: 'Summarize',
  file_ai_sent: 'Sent AI edit for {{name}}',

  // Pictures and videos
  view_image: 'View Full Image',
  save_image: 'Save Image',
  image_gallery_previous: 'Previous image',
  image_gallery_next: 'Next image',
  image_gallery_position: 'Image {{current}} of {{total}}',
  image_options: 'Image',
  image_saved_to_library: '{{name}} was saved to Photos',
  image_save_failed: 'Failed to save image: {{name}}',
  media_saved_to_library: 'Saved to Photos',
  media_save_permission_denied: 'Photos access is required to save images or videos',

  // Uploads
  upload_folder: 'Upload folder',
  upload_failed: 'Upload failed',
  upload_of_file_failed: 'Upload failed: {{name}}',
  files_with_reason: '{{reason}}:\n{{names}}',
  file_unreadable: 'A file could not be read, so nothing was attached',
  file_empty: 'The file is empty',
  upload_progress: '{{name}}, {{percent}}% uploaded',
  attachments_uploaded: '{{count}} attachments uploaded',
  attachments_uploaded_one: '1 attachment uploaded',
  folder_without_files: 'The folder has no files in it',
  uploading_folder: 'Uploading folder',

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
  folder_download_failed: 'Folder download failed',
  folder_download_requires_update:
    'This machine needs a newer Vantorel CLI to download folders as ZIP files.',
  creating_zip: 'Creating ZIP for {{name}}…',

  // Export as PDF
  download_markdown_format_title: 'Download Markdown',
  download_markdown_format_message: 'Choose how to download {{name}}.',
  download_markdown_source: 'Markdown source',
  export_pdf: 'Export PDF',
  export_pdf_failed: 'PDF export failed',
  exporting_pdf: 'Exporting PDF for {{name}}…',
  pdf_setup_required_title: 'PDF export needs setup',
  pdf_component_missing: 'PDF export component is required',
  pdf_setup_required_message:
    '{{name}} needs a PDF export component on this machine. Vantorel can download a managed Chromium browser without sudo, then retry.',
  pdf_setup_auto_repair: 'Auto repair',
  pdf_setup_repairing: 'Installing PDF export component…',
  pdf_setup_repair_failed: 'Failed to install PDF export component',
} as const;
