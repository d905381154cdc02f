import { readMadeFile } from '@/files/transfer/archiveRemoteDirectory';
import { sendChange, sendRequest } from '@/files/transfer/fileRequests';
import type { FsEntry } from '@/model/machine/fsListing';
import { MachineRefusal } from '@/model/machine/machineAnswer';
import type { Dialogs } from '@/platform/dialogs/types';
import type { PanelPorts } from './panelPorts';

export type NamedFile = Pick<FsEntry, 'path' | 'name'>;

export interface PdfPorts extends PanelPorts {
  alert: Dialogs['alert'];
}

export class MarkdownPdfSetupRequiredError extends Error {
  constructor(
    message: string,
    readonly setup: Record<string, unknown>,
  ) {
    super(message);
  }
}

const isMarkdownPdfSetupPayload = ({ code, skillId }: Record<string, unknown>) =>
  code === 'SKILL_SETUP_REQUIRED' && skillId === 'markdown-to-pdf';

type Choice = 'source' | 'pdf' | null;

function ask({ alert, t }: PdfPorts, title: string, message: string, forPdf: string) {
  return new Promise<Choice>((resolve) =>
    alert(title, message, [
      { text: t('cancel'), style: 'cancel', onPress: () => resolve(null) },
      { text: t('download_markdown_source'), onPress: () => resolve('source') },
      { text: forPdf, onPress: () => resolve('pdf') },
    ]),
  );
}

export function askMarkdownFormat(ports: PdfPorts, name: string): Promise<Choice> {
  const { t } = ports;
  const message = t('download_markdown_format_message', { name });
  return ask(ports, t('download_markdown_format_title'), message, t('export_pdf'));
}

async function exportPdf({ send, t, setNotice }: PanelPorts, file: NamedFile, rootPath: string) {
  const { path, name } = file;
  const failed = t('export_pdf_failed');
  setNotice({ type: 'info', message: t('exporting_pdf', { name }) });
  const params = { path, rootPath, title: name };
  const answer = await sendRequest(send, 'fs.export.markdown-pdf', params, failed).catch(
    (error) => {
      const lacksSetup =
        error instanceof MachineRefusal && isMarkdownPdfSetupPayload(error.payload);
      throw lacksSetup
        ? new MarkdownPdfSetupRequiredError(t('pdf_component_missing'), error.payload)
        : error;
    },
  );
  const pdf = readMadeFile(answer, name.replace(/\.[^.]*$/, '.pdf'));
  if (!pdf) throw new Error(failed);
  return pdf;
}

/**
 * Has the machine create a PDF of a markdown file, and returns the PDF. If the machine lacks the component
 * for this, the person can install it, or choose the markdown file, which is then returned instead.
 */
export async function exportPdfWithSetup(
  ports: PdfPorts,
  file: NamedFile,
  rootPath: string,
): Promise<NamedFile> {
  const { change, t, setNotice } = ports;
  try {
    return await exportPdf(ports, file, rootPath);
  } catch (error) {
    if (!(error instanceof MarkdownPdfSetupRequiredError)) throw error;
    const title = t('pdf_setup_required_title');
    const message = t('pdf_setup_required_message', { name: file.name });
    const choice = await ask(ports, title, message, t('pdf_setup_auto_repair'));
    if (!choice) throw error;
    if (choice === 'source') return file;
  }
  setNotice({ type: 'info', message: t('pdf_setup_repairing') });
  // A new export shows whether the component is installed.
  let pdf: NamedFile | undefined;
  async function isMade(): Promise<boolean> {
    pdf = await exportPdf(ports, file, rootPath).catch((error) => {
      if (error instanceof MarkdownPdfSetupRequiredError) return undefined;
      throw error;
    });
    return !!pdf;
  }
  const refusalText = t('pdf_setup_repair_failed');
  await sendChange(change, 'fs.export.markdown-pdf.setup', {}, { isMade }, refusalText);
  return pdf ?? exportPdf(ports, file, rootPath);
}
