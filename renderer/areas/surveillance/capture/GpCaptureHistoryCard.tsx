/*
 * Draws one capture as a card with its facility, conditions, total and day, and a badge that gets
 * the whole capture to judge whether it still waits to be synchronised. Viewing is left to the
 * owner of the list through `onView`, while the download starts from the card itself, without
 * opening the capture.
 */
import { Button } from '@mantine/core';
import { IconDownload } from '@tabler/icons-react';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import type { GpCapture } from '../services/gpCapture';
import { shortId } from '../shared/counts';
import { captureCount, captureDay, conditionSummary } from './captureRules';
import { downloadGpCaptureCsv } from './downloadGpCaptureCsv';
import './capture.css';

/** One capture in the list. */
export function GpCaptureHistoryCard({ capture, onView }: { capture: GpCapture; onView: () => void }) {
  // A capture without a facility name goes by its shortened identifier. The same text is in the
  // labels of both buttons, so a screen reader can tell the cards apart.
  const name = capture.facilityName || shortId(capture.facilityId);
  return (
    <article className="sgc-card">
      <div>
        <b>{name}</b> <SyncPendingBadge item={capture} />
        <p>
          {capture.clinicianName || '—'} | {conditionSummary(capture)}
        </p>
      </div>
      <div className="sgc-total">
        <small>TOTAL CLASSIFIED CASES</small>
        <strong>{captureCount(capture.totalCases)}</strong>
      </div>
      <footer>
        <span>{captureDay(capture.eventDate)}</span>
        <Button
          size="compact-sm"
          variant="default"
          aria-label={`View the capture of ${name}`}
          onClick={onView}
        >
          View
        </Button>
        <Button
          size="compact-sm"
          variant="default"
          leftSection={<IconDownload size={14} />}
          aria-label={`Excel file of the capture of ${name}`}
          onClick={() => downloadGpCaptureCsv(capture)}
        >
          Excel
        </Button>
      </footer>
    </article>
  );
}
