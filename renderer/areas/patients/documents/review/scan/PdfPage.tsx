/*
 * Draws one page of a PDF, given as base64, on a canvas. One effect opens the file and closes it
 * again; a second one draws whenever the file, page or zoom changes. Each run has its own isWanted
 * flag, which its cleanup clears, so results that arrive late change nothing.
 */
import type { PDFDocumentProxy, RenderTask } from 'pdfjs-dist';
import { useEffect, useRef, useState } from 'react';
import { bytesOfBase64 } from '#core/files/dataUrl';
import { apiErrorMessage } from '#core/kit/errors';
import { openPdf } from '#ui/documents/viewer/pdfEngine';

const SCALE = 1.5;

interface PdfPageProps {
  base64: string;
  page: number;
  /** How much it is enlarged; more needs a finer picture. */
  zoom: number;
}

/** One page of a scan. The former page stays until the next one is drawn. */
export default function PdfPage({ base64, page, zoom }: PdfPageProps) {
  const [pdf, setPdf] = useState<PDFDocumentProxy>();
  const [problem, setProblem] = useState('');
  const [isDrawn, setIsDrawn] = useState(false);
  const shown = useRef<HTMLCanvasElement>(null);

  useEffect(() => {
    let isWanted = true;
    // This name hides the global document inside this effect only; the drawing effect below uses
    // the global one to create its canvas.
    const { document, close } = openPdf(bytesOfBase64(base64));
    document.then(
      opened => isWanted && setPdf(opened),
      error => isWanted && setProblem(apiErrorMessage(error, 'Could not display this PDF page.')),
    );
    return () => {
      isWanted = false;
      close();
    };
  }, [base64]);

  useEffect(() => {
    if (!pdf) return;
    let isWanted = true;
    let drawing: RenderTask | undefined;
    const draw = async () => {
      // A page beyond the end shows the last one: page 9 of a file with 4 pages draws page 4.
      const drawn = await pdf.getPage(Math.min(page, pdf.numPages));
      // Zoom 2 on a screen with pixel ratio 2 gives 1.5 * 2 * 2 = 6. A ratio below 1 counts as 1,
      // so the picture does not get coarser than the zoom asks for.
      const viewport = drawn.getViewport({ scale: SCALE * zoom * Math.max(1, window.devicePixelRatio) });
      const canvas = document.createElement('canvas');
      // The visible canvas is hidden but mounted from the first render, so it can be reached
      // before anything has been drawn.
      const target = shown.current?.getContext('2d');
      if (!target) throw new Error('Could not render the PDF page.');
      canvas.width = Math.floor(viewport.width);
      canvas.height = Math.floor(viewport.height);
      // The cleanup may have run while the page was being fetched, when there was no drawing to
      // cancel yet; this keeps it from starting.
      if (!isWanted) return;
      drawing = drawn.render({ canvas, viewport });
      await drawing.promise;
      if (!isWanted) return;
      // Setting the size of a canvas clears it. It therefore happens only after the new page is
      // complete, right before the copy and with no wait in between, so no blank page shows.
      target.canvas.width = canvas.width;
      target.canvas.height = canvas.height;
      target.drawImage(canvas, 0, 0);
      setIsDrawn(true);
      setProblem('');
    };
    draw().catch(error => {
      // Cancelling rejects the drawing's promise, which lands here; with isWanted cleared it is
      // not reported as a problem.
      if (isWanted) setProblem(apiErrorMessage(error, 'Could not display this PDF page.'));
    });
    return () => {
      isWanted = false;
      // Whoever leafs through forty pages waits for the last one only.
      drawing?.cancel();
    };
  }, [pdf, page, zoom]);

  return (
    <>
      {problem && <p role="alert">{problem}</p>}
      {!problem && !isDrawn && <p role="status">Loading PDF page…</p>}
      <canvas ref={shown} hidden={Boolean(problem) || !isDrawn} aria-label={`Page ${page}`} role="img" />
    </>
  );
}
