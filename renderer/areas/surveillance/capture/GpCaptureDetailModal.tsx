/*
 * Shows one capture in a dialog and offers it as a CSV file. The capture is turned into labelled
 * pairs for `CaptureFields`, with a dash where a text is missing; notes get a row only if there
 * are some. Nothing is loaded or changed here.
 */
import { Button } from '@mantine/core';
import { IconDownload } from '@tabler/icons-react';
import { Dialog } from '#ui/dialogs/Dialog';
import type { GpCapture } from '../services/gpCapture';
import { CaptureFields } from './CaptureFields';
import { captureCount, captureDay, conditionsOf } from './captureRules';
import { downloadGpCaptureCsv } from './downloadGpCaptureCsv';

/** One capture with all that was counted. */
export function GpCaptureDetailModal({ capture, onClose }: { capture: GpCapture; onClose: () => void }) {
  // With no counted condition, a single row names the programme instead. Condition names become
  // labels, and `CaptureFields` uses labels as React keys, so they must differ from each other and
  // from fixed ones such as "Date".
  const conditions = conditionsOf(capture);
  return (
    <Dialog
      title="GP CAPTURE DETAIL"
      size={520}
      onClose={onClose}
      foot={
        <>
          <Button variant="default" onClick={onClose}>
            Back
          </Button>
          <Button leftSection={<IconDownload size={16} />} onClick={() => downloadGpCaptureCsv(capture)}>
            Download CSV
          </Button>
        </>
      }
    >
      <CaptureFields
        fields={[
          ['Date', captureDay(capture.eventDate), true],
          ['Total Cases', captureCount(capture.totalCases), true],
          ['Facility', capture.facilityName || capture.facilityId || '—'],
          ['Clinician', capture.clinicianName || '—'],
          ...(conditions.length > 0
            ? conditions.map(([name, count]): [string, string, true] => [name, captureCount(count), true])
            : [['Programme', capture.programCode || '—'] as [string, string]]),
          ...(capture.notes ? [['Notes', capture.notes] as [string, string]] : []),
        ]}
      />
    </Dialog>
  );
}
