/*
 * Shows the scan with its page strip, zoom buttons, marked boxes and the notes that are not saved.
 * The page and the active field belong to the caller: clicks only ask for a change through onPage
 * and onPickBox, and the new props then move the strip and the boxes. The pane itself keeps just
 * the zoom. Sheet loads the file and draws it as a picture or a PDF page, while Boxes lies over it
 * in the same container, so both grow together.
 */
import { ActionIcon, Group, Text, UnstyledButton, VisuallyHidden } from '@mantine/core';
import { IconChevronLeft, IconChevronRight, IconZoomIn, IconZoomOut } from '@tabler/icons-react';
import { useEffect, useRef, useState } from 'react';
import { Awaited, screen } from '#ui/shell/screen';
import type { ReviewDocument, ReviewDraft } from '../../../services/documentReviewRecord';
import {
  type FieldPlace,
  fieldKey,
  type MarkedBox,
  type PageSummary,
  pageBadge,
  pageTooltip,
} from '../../../services/reviewRules';
import { SCAN } from '../../drafts/reviewFiles';
import { Pictogram } from '../Pictogram';
import { isPicture, pictureAddress, useReviewFile } from '../useReviewFile';

/**
 * Loaded on demand, so the PDF code is fetched only when a scan needs it. It is made once at
 * module level, because a component created during render would be a new type each time and lose
 * its state.
 */
const PdfPage = screen(async () => (await import('./PdfPage')).default);

interface ScanPaneProps {
  documentId: string;
  server: ReviewDocument;
  draft: ReviewDraft;
  page: number;
  pages: readonly PageSummary[];
  /** Where the values of this page were read. */
  boxes: readonly MarkedBox[];
  /** The field that is being worked on. */
  active?: FieldPlace;
  onPage: (page: number) => void;
  onPickBox: (place: FieldPlace) => void;
}

/** The paper as it came, with the place of the value that is being looked at. */
export function ScanPane(props: ScanPaneProps) {
  const { documentId, server, draft, page, pages, boxes, active, onPage, onPickBox } = props;
  // Runs from 1 to 3 in steps of 0.5, and the buttons stop at both ends. Halves are exact in
  // floating point, so the comparisons with 1 and 3 hold. The value sets the width of the sheet,
  // 1.5 giving 150%, and also tells PdfPage how fine to draw.
  const [zoom, setZoom] = useState(1);
  // At least 1, so a document without page summaries reads "Page 1 of 1" on its first page and
  // "Next page" is disabled.
  const count = Math.max(1, pages.length);
  const notes = draft.additionalInfo ?? [];
  // Empty while there are no pages, since the strip is not drawn then; the effect below allows for
  // that.
  const strip = useRef<HTMLElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the field that is worked on leads to other pages
  useEffect(() => {
    // Effects run after the render, so the mark is already on the button of the new page. With
    // "nearest" the strip moves only if that button is out of view.
    const current = strip.current?.querySelector('[aria-current]');
    current?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  }, [page]);
  return (
    <section className="rv-scan" aria-label="Original document">
      <div className="rv-scan-tools">
        <Text component="h3" fw={600} fz="sm">
          Original document
        </Text>
        <Group gap={4} wrap="nowrap">
          <ActionIcon aria-label="Previous page" disabled={page <= 1} onClick={() => onPage(page - 1)}>
            <IconChevronLeft size={18} />
          </ActionIcon>
          <Text fz="sm" role="status">
            Page {page} of {count}
          </Text>
          <ActionIcon aria-label="Next page" disabled={page >= count} onClick={() => onPage(page + 1)}>
            <IconChevronRight size={18} />
          </ActionIcon>
        </Group>
        <Group gap={4} wrap="nowrap">
          <ActionIcon aria-label="Smaller" disabled={zoom <= 1} onClick={() => setZoom(zoom - 0.5)}>
            <IconZoomOut size={18} />
          </ActionIcon>
          <ActionIcon aria-label="Larger" disabled={zoom >= 3} onClick={() => setZoom(zoom + 0.5)}>
            <IconZoomIn size={18} />
          </ActionIcon>
        </Group>
      </div>
      {pages.length > 0 && (
        <nav ref={strip} className="rv-strip" aria-label="Pages">
          {pages.map(summary => (
            <UnstyledButton
              key={summary.page}
              className="rv-strip-page"
              title={pageTooltip(summary)}
              aria-current={summary.page === page ? 'page' : undefined}
              data-problems={summary.problems > 0 || undefined}
              data-empty={summary.empty || undefined}
              onClick={() => onPage(summary.page)}
            >
              <VisuallyHidden component="span">Page </VisuallyHidden>
              <b>{summary.page}</b>
              <VisuallyHidden component="span">: {pageTooltip(summary)}</VisuallyHidden>
              <span aria-hidden>
                {' '}
                {pageBadge(summary)} {summary.images > 0 && <Pictogram of="🖼" />}
              </span>
            </UnstyledButton>
          ))}
        </nav>
      )}
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys scroll what has the focus */}
      <section className="rv-paper" tabIndex={0} aria-label="Scanned page">
        <div className="rv-sheet" style={{ width: `${zoom * 100}%` }}>
          <Sheet documentId={documentId} fileKey={server.fileKey} page={page} zoom={zoom} />
          <Boxes boxes={boxes} active={active} onPick={onPickBox} />
        </div>
      </section>
      {notes.length > 0 && (
        <div className="rv-notes">
          <Text fz="xs" fw={600}>
            Not saved — for your information
          </Text>
          {notes.map((note, index) => (
            <UnstyledButton
              // biome-ignore lint/suspicious/noArrayIndexKey: the list never changes
              key={index}
              className="rv-note"
              onClick={() => note.page && onPage(note.page)}
            >
              {note.label}: {note.snippet} {note.page && `(page ${note.page})`}
            </UnstyledButton>
          ))}
        </div>
      )}
    </section>
  );
}

interface SheetProps {
  documentId: string;
  fileKey?: string;
  page: number;
  zoom: number;
}

function Sheet({ documentId, fileKey, page, zoom }: SheetProps) {
  // The hook comes before the early returns, as hooks have to run in the same order in every
  // render.
  const { loading, file } = useReviewFile(documentId, SCAN, fileKey);
  const waiting = <p role="status">Loading the scan…</p>;
  // Has to be asked before the missing file: while loading there may be no file yet, and the
  // sentence about the device would appear too early.
  if (loading) return waiting;
  if (!file)
    return <p>The scan is not on this device yet — it is downloaded the next time you are online.</p>;
  // A picture needs neither page nor zoom: the enlargement comes from the width of the sheet
  // around it.
  if (isPicture(file)) return <img src={pictureAddress(file)} alt="Scanned document" />;
  return (
    <Awaited fallback={waiting}>
      <PdfPage base64={file.base64} page={page} zoom={zoom} />
    </Awaited>
  );
}

interface BoxesProps {
  boxes: readonly MarkedBox[];
  active?: FieldPlace;
  onPick: (place: FieldPlace) => void;
}

/**
 * Boxes are given as parts of the page, so 0.25 becomes "25%". Percentages of the sheet keep each
 * box on its value at every zoom.
 */
const share = (part: number) => `${part * 100}%`;

function Boxes({ boxes, active, onPick }: BoxesProps) {
  // Attached only to the box of the active field. If that field has no box on this page it is
  // null, and the effect scrolls nothing.
  const current = useRef<HTMLButtonElement>(null);
  // Compared as a key because place objects are built anew in renders, so two objects for the same
  // field are not identical.
  const activeKey = active && fieldKey(active);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another field, or its page, has come into view
  useEffect(() => {
    // Read at each scroll, so a changed system setting counts from the next one on. Whoever asks
    // for less motion gets a jump instead of a glide.
    const calm = window.matchMedia('(prefers-reduced-motion: reduce)').matches;
    current.current?.scrollIntoView({
      block: 'nearest',
      inline: 'nearest',
      behavior: calm ? 'auto' : 'smooth',
    });
  }, [activeKey, boxes.length]);
  // What is left after taking out box and hasProblem is the place of the field. It serves as the
  // key and goes back through onPick, so a field may have only one box in this list.
  return boxes.map(({ box, hasProblem, ...place }) => (
    <button
      key={fieldKey(place)}
      ref={fieldKey(place) === activeKey ? current : undefined}
      type="button"
      className="rv-box"
      // The fields beside the paper are the way for the keyboard.
      tabIndex={-1}
      aria-hidden
      data-active={fieldKey(place) === activeKey || undefined}
      data-problem={hasProblem || undefined}
      style={{ left: share(box.x), top: share(box.y), width: share(box.width), height: share(box.height) }}
      onClick={() => onPick(place)}
    />
  ));
}
