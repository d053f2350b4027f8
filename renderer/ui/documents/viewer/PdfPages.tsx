/*
 * Opens a PDF with pdf.js and lays out one section per page, each with a canvas and a layer of
 * selectable words on top. The outer component owns the document: it opens it for a blob, takes
 * the first page's proportions as the estimate for all, and closes it when the blob changes or the
 * component goes. Each page draws itself only while it is near the visible part, and again when
 * its width changes. Work that outlives its effect is cancelled, and its late results are dropped.
 */
import { useElementSize, useIntersection } from '@mantine/hooks';
import { type PDFDocumentProxy, RenderingCancelledException, TextLayer } from 'pdfjs-dist';
import { useCallback, useEffect, useRef, useState } from 'react';
import { openPdf } from './pdfEngine';
import './pdf-pages.css';

interface PdfPagesProps {
  blob: Blob;
  name: string;
  /**
   * At 1 a page is as wide as the section, up to 900 pixels.
   */
  zoom: number;
  onFailed: (error: unknown) => void;
  /** For viewers that show nothing of a document that lacks a page; the page itself says it too. */
  onPageFailed?: (error: unknown) => void;
  /** How many pages there are. */
  onOpened?: (pages: number) => void;
}

/** The pages of a document, one under the other; only those near the visible part are drawn. */
export default function PdfPages({ blob, name, zoom, onFailed, onPageFailed, onOpened }: PdfPagesProps) {
  const { ref, width } = useElementSize();
  const [opened, setOpened] = useState<{ blob: Blob; document: PDFDocumentProxy; ratio: number }>();
  // The document before this one is closed: its pages would fail in this one's name.
  const pdf = opened?.blob === blob ? opened : undefined;
  // Holds the latest callbacks, so that a parent passing new functions on each render neither
  // reopens the document nor redraws its pages.
  const tell = useRef({ onFailed, onPageFailed, onOpened });
  useEffect(() => {
    tell.current = { onFailed, onPageFailed, onOpened };
  });
  const pageFailed = useCallback((error: unknown) => tell.current.onPageFailed?.(error), []);

  useEffect(() => {
    // Does nothing until the document is being opened; the cleanup can then call it at any moment.
    let close = () => {};
    let gone = false;
    const open = async () => {
      const bytes = new Uint8Array(await blob.arrayBuffer());
      // Without this check a blob replaced while its bytes were read would still be opened, after
      // the cleanup that should have closed it.
      if (gone) return;
      const opening = openPdf(bytes);
      close = opening.close;
      const document = await opening.document;
      const { width, height } = (await document.getPage(1)).getViewport({ scale: 1 });
      if (gone) return;
      setOpened({ blob, document, ratio: height / width });
      tell.current.onOpened?.(document.numPages);
    };
    // Closing makes pending work reject, so an error after the cleanup is no failure to report.
    open().catch(error => gone || tell.current.onFailed(error));
    return () => {
      gone = true;
      close();
    };
  }, [blob]);

  // A section 1200 wide at zoom 1.5 gives pages of 900 × 1.5 = 1350 pixels. Rounding keeps tiny
  // differences in the measured width from redrawing every page.
  const pageWidth = Math.round(Math.min(width, 900) * zoom);
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys scroll what has the focus
    <section ref={ref} className="pdf-pages" aria-label={name} tabIndex={0}>
      {!pdf && <p role="status">Loading document…</p>}
      {pdf &&
        width > 0 &&
        Array.from({ length: pdf.document.numPages }, (_, index) => (
          <PdfPage
            // biome-ignore lint/suspicious/noArrayIndexKey: pages never change places
            key={index}
            document={pdf.document}
            number={index + 1}
            width={pageWidth}
            ratio={pdf.ratio}
            onFailed={pageFailed}
          />
        ))}
    </section>
  );
}

interface PdfPageProps {
  document: PDFDocumentProxy;
  number: number;
  width: number;
  /** Height to width, until the page's own is known. */
  ratio: number;
  /** Stays the same function, or the page is drawn anew. */
  onFailed: (error: unknown) => void;
}

function PdfPage({ document, number, width, ratio, onFailed }: PdfPageProps) {
  // The margin counts a page as near 600 pixels before it scrolls into view, which leaves time to
  // draw it.
  const { ref, entry } = useIntersection({ rootMargin: '600px' });
  const near = entry?.isIntersecting ?? false;
  const canvas = useRef<HTMLCanvasElement>(null);
  const text = useRef<HTMLDivElement>(null);
  // The estimate gives a page its height before it is drawn, so the scroll length is about right
  // from the start.
  const [ownRatio, setOwnRatio] = useState(ratio);
  const [failed, setFailed] = useState(false);

  useEffect(() => {
    if (!near) return;
    const ends: (() => void)[] = [];
    let gone = false;
    const draw = async () => {
      const page = await document.getPage(number);
      const plain = page.getViewport({ scale: 1 });
      const [paper, layer] = [canvas.current, text.current];
      // The page may have scrolled away while it was fetched, which removes the canvas and the
      // word layer.
      if (gone || !paper || !layer) return;
      setOwnRatio(plain.height / plain.width);
      const viewport = page.getViewport({ scale: width / plain.width });
      // The canvas gets one dot per device pixel: a page 600 wide shown at 900 has scale 1.5, and
      // on a display with ratio 2 its canvas is 1800 dots wide. The transform enlarges the drawing
      // to match.
      const sharpness = window.devicePixelRatio;
      paper.width = Math.floor(viewport.width * sharpness);
      paper.height = Math.floor(viewport.height * sharpness);
      const drawing = page.render({
        canvas: paper,
        viewport,
        transform: [sharpness, 0, 0, sharpness, 0, 0],
      });
      // The layer survives a change of width, so the words of the previous drawing must go first.
      layer.replaceChildren();
      layer.style.setProperty('--total-scale-factor', String(viewport.scale));
      const words = new TextLayer({
        textContentSource: page.streamTextContent(),
        container: layer,
        viewport,
      });
      ends.push(
        () => drawing.cancel(),
        () => words.cancel(),
      );
      // A page without its words can still be read.
      words.render().catch(error => gone || console.error(`Words of page ${number}:`, error));
      await drawing.promise;
      if (!gone) setFailed(false);
    };
    draw().catch(error => {
      // A cancelled drawing is the result of a newer one or of scrolling away, not a broken page.
      if (gone || error instanceof RenderingCancelledException) return;
      console.error(`Page ${number}:`, error);
      setFailed(true);
      onFailed(error);
    });
    return () => {
      gone = true;
      for (const end of ends) end();
    };
  }, [document, number, width, near, onFailed]);

  return (
    <section
      ref={ref}
      className="pdf-page"
      aria-label={`Page ${number} of ${document.numPages}`}
      style={{ width, height: width * ownRatio }}
    >
      {near && <canvas ref={canvas} />}
      {near && <div ref={text} className="pdf-text" />}
      {failed && (
        <p className="pdf-failed" role="alert">
          Page {number} could not be shown.
        </p>
      )}
    </section>
  );
}
