import { GlobalWorkerOptions, getDocument } from 'pdfjs-dist';
import workerUrl from 'pdfjs-dist/build/pdf.worker.min.mjs?url';

/** Which characters the codes of a text stand for. Many Chinese documents only name such a table instead of bringing one. */
const characterMaps: Readonly<Record<string, string>> = import.meta.glob('../../../../../node_modules/pdfjs-dist/cmaps/*.bcmap', {
  query: '?url&no-inline',
  import: 'default',
  eager: true,
});

class ShippedData {
  async fetch({ filename }: { readonly filename: string }): Promise<Uint8Array> {
    const url = Object.entries(characterMaps).find(([path]) => path.endsWith(`/${filename}`))?.[1];
    if (!url) throw new Error(`Not shipped: ${filename}`);
    return new Uint8Array(await (await fetch(url)).arrayBuffer());
  }
}

const largestScale = 1.5;
const largestWidth = 1_200;
const largestHeight = 1_600;

export interface PdfPages {
  readonly count: number;
  /** Pages count from 1. */
  draw(page: number, canvas: HTMLCanvasElement, signal: AbortSignal): Promise<void>;
  close(): void;
}

export async function openPdf(file: Blob): Promise<PdfPages> {
  GlobalWorkerOptions.workerSrc = workerUrl;
  const task = getDocument({ data: await file.arrayBuffer(), BinaryDataFactory: ShippedData, useWorkerFetch: false });
  const pdf = await task.promise;
  return {
    count: pdf.numPages,
    async draw(number, canvas, signal) {
      const page = await pdf.getPage(number);
      signal.throwIfAborted();
      const { width, height } = page.getViewport({ scale: 1 });
      const viewport = page.getViewport({ scale: Math.min(largestScale, largestWidth / width, largestHeight / height) });
      canvas.width = Math.ceil(viewport.width);
      canvas.height = Math.ceil(viewport.height);
      const drawing = page.render({ canvas, viewport });
      signal.addEventListener('abort', () => drawing.cancel());
      await drawing.promise;
    },
    close: () => void task.destroy(),
  };
}
