// The script of the page that `pdfPage` creates. It is bundled on its own, and runs in the frame. The first
// import puts the worker's code into the page, so that pdf.js neither loads nor starts a worker.
import 'pdfjs-dist/legacy/build/pdf.worker.mjs';
import { getDocument, type PDFDocumentProxy } from 'pdfjs-dist/legacy/build/pdf.mjs';
import { base64ToBytes } from '@/model/text/base64';

/** The files that pdf.js requests by name, in base64. */
declare const PDF_RESOURCES: Record<string, string>;

/** The limit for the canvas of one page. The largest canvas that a phone can draw is far larger. */
const MOST_PIXELS = 4_000_000;
/** Pages are drawn sharper than the screen needs, so that they stay sharp when they are enlarged. */
const SPARE_SHARPNESS = 1.5;

class BundledResources {
  async fetch({ filename }: { filename: string }): Promise<Uint8Array> {
    const data = PDF_RESOURCES[filename];
    if (typeof data !== 'string') throw new Error(`${filename} is not bundled`);
    return base64ToBytes(data);
  }
}

/** Draws a page. The returned function removes the drawing. */
function draw(pdf: PDFDocumentProxy, number: number, sheet: HTMLElement): () => void {
  const canvas = sheet.appendChild(document.createElement('canvas'));
  let cancel: (() => void) | undefined;
  pdf
    .getPage(number)
    .then(async (page) => {
      if (!canvas.isConnected) return;
      const { width, height } = page.getViewport({ scale: 1 });
      const sharp = (sheet.clientWidth * devicePixelRatio * SPARE_SHARPNESS) / width;
      const scale = Math.min(sharp, Math.sqrt(MOST_PIXELS / (width * height)));
      sheet.style.aspectRatio = `${width} / ${height}`;
      Object.assign(canvas, { width: width * scale, height: height * scale });
      const task = page.render({ canvas, viewport: page.getViewport({ scale }) });
      cancel = () => task.cancel();
      await task.promise.finally(() => page.cleanup());
      sheet.ariaBusy = 'false';
    })
    .catch(() => {
      if (canvas.isConnected) sheet.replaceChildren(failure());
    });
  return () => {
    cancel?.();
    // Safari frees the memory of a canvas only when its size is 0.
    canvas.width = 0;
    sheet.replaceChildren();
  };
}

const failure = () =>
  Object.assign(document.createElement('p'), { textContent: document.body.dataset.failure });

async function show(base64: string): Promise<void> {
  const pdf = await getDocument({
    data: base64ToBytes(base64),
    BinaryDataFactory: BundledResources,
    useWorkerFetch: false,
    isEvalSupported: false,
  }).promise;
  const first = (await pdf.getPage(1)).getViewport({ scale: 1 });

  // Only the pages in and near the view are drawn.
  const drawn = new Map<Element, () => void>();
  const watcher = new IntersectionObserver(
    (entries) => {
      for (const { target, isIntersecting } of entries) {
        const sheet = target as HTMLElement;
        drawn.get(sheet)?.();
        if (isIntersecting) drawn.set(sheet, draw(pdf, Number(sheet.dataset.page), sheet));
        else drawn.delete(sheet);
      }
    },
    { root: document, rootMargin: '100% 0px' },
  );
  for (let number = 1; number <= pdf.numPages; number++) {
    const sheet = document.body.appendChild(document.createElement('section'));
    sheet.dataset.page = String(number);
    sheet.ariaBusy = 'true';
    sheet.style.aspectRatio = `${first.width} / ${first.height}`;
    watcher.observe(sheet);
  }
}

show(document.querySelector('template')?.content.textContent ?? '').catch(() =>
  document.body.append(failure()),
);
