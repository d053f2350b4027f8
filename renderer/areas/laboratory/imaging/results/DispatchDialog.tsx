/*
 * Lets the user choose a channel for a finished report, shows the report as it will be printed,
 * and records the dispatch with the service that owns the examination. The study is loaded as soon
 * as the dialog opens, and its rendered sheet is shared through a ref with the save step. Saving
 * by print therefore needs the loaded sheet, while the other channels go straight to the service.
 * The form's values, its checks and the outcome of saving run through one draft.
 */
import { TextInput } from '@mantine/core';
import { useRef } from 'react';
import { formatDateTime } from '#core/kit/dates';
import { SegmentChoice } from '#ui/clinical/SegmentChoice';
import { Loaded } from '#ui/data/Loaded';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { printElement } from '#ui/files/print';
import { IdentityLine } from '#ui/people/IdentityLine';
import { Letterhead } from '#ui/print/Letterhead';
import { imagingRequestsService } from '../../services/imagingRequestsService';
import { radiologyPortalService } from '../../services/radiologyPortalService';
import { SignedReport } from '../../shared/imaging/SignedReport';
import { aboutExamination, examinationOf } from '../imagingSteps';
import { loadStudy, type Study } from '../requests/loadStudy';
import { isReferred, type WorklistRow } from '../worklistRules';
import { channelsFor, type DispatchChannel, RECIPIENT } from './resultRules';

interface DispatchDialogProps {
  row: WorklistRow;
  reload: { reload: () => Promise<void> };
  onClose: () => void;
}

/** Sends a report to whoever asked for it, by the way that reaches them. */
export function DispatchDialog({ row, reload, onClose }: DispatchDialogProps) {
  // Points at the rendered sheet, so what is printed is the very element the user sees in the
  // dialog.
  const sheet = useRef<HTMLDivElement>(null);
  const study = useLoaded({
    choice: [row.id, row.origin],
    load: signal => loadStudy(row.id, row.origin, signal),
  });
  const draft = useDraft({
    first: { channel: '' as DispatchChannel | '', recipient: '' },
    // Only channels with an entry in RECIPIENT demand a recipient: 'sms' with a recipient of
    // blanks is refused, 'print' passes with none.
    check: ({ channel, recipient }) => ({
      ...(!channel && { channel: 'Choose how the report is sent.' }),
      ...(channel && RECIPIENT[channel] && !recipient.trim() && { recipient: 'Please fill this in.' }),
    }),
    async save({ channel, recipient }) {
      // Printing comes before the service is told. Either error thrown here ends the save, so a
      // report that never reached paper is not marked as dispatched.
      if (channel === 'print') {
        // The sheet is rendered only once the study is there, so the ref stays null while loading
        // or after a failed load.
        if (!study.data || !sheet.current)
          throw new Error('The report has to be loaded before it is printed.');
        const foot = `${row.patientName} · ${row.refId}`;
        if (!(await printElement(sheet.current, { title: 'Imaging report', foot })))
          throw new Error('Nothing was printed, so the report does not count as dispatched.');
      }
      // The in-house service is given the id alone; the chosen channel is not passed on.
      if (!isReferred(row)) return imagingRequestsService.dispatchResult(row.id);
      // For 'print' and 'portal' the recipient key is left out altogether instead of being sent
      // empty.
      const to = channel && RECIPIENT[channel] ? { recipient: recipient.trim() } : {};
      return radiologyPortalService.dispatchPortalResult(row.id, { channel, ...to });
    },
    done: `Report for ${row.patientName} dispatched`,
    failed: 'The report could not be dispatched.',
    reload,
    onDone: onClose,
  });
  const { channel } = draft.values;
  // The label of the recipient field, or a falsy value that hides the field. Choosing another
  // channel also empties the recipient, so a phone number typed for SMS does not linger as an
  // email address.
  const asks = channel && RECIPIENT[channel];
  return (
    <FormDialog
      title="Dispatch report"
      sub={aboutExamination(row)}
      size={680}
      draft={draft}
      submit={channel === 'print' ? 'Print and mark as dispatched' : 'Dispatch'}
      onClose={onClose}
    >
      <SegmentChoice
        label="How it leaves"
        required
        options={channelsFor(row)}
        value={channel || null}
        onChange={chosen => draft.change({ channel: chosen ?? '', recipient: '' })}
        error={draft.field('channel').error as string | undefined}
      />
      {asks && <TextInput label={asks} withAsterisk mt="md" {...draft.field('recipient')} />}
      <div className="im-sheet-room">
        <ReportSheet study={study} sheet={sheet} />
      </div>
    </FormDialog>
  );
}

interface ReportSheetProps {
  study: LoadedState<Study>;
  /**
   * Created by the dialog and only attached here, because the save step has to reach the element.
   */
  sheet: React.RefObject<HTMLDivElement | null>;
}

/** What leaves, as it stands on paper. */
const ReportSheet = ({ study, sheet }: ReportSheetProps) => (
  <Loaded from={study} failed="The report could not be loaded.">
    {({ row, report }) => (
      <div ref={sheet} className="im-sheet">
        <Letterhead title="Imaging report" detail={`${examinationOf(row)} · ${row.refId}`} />
        <p>
          <b>{row.patientName}</b> · <IdentityLine of={row.patient} />
        </p>
        <p>
          Requested by {row.sourceLabel}
          {row.requestedAt && `, ${formatDateTime(row.requestedAt)}`}
          {row.performedAt && ` · Pictures taken ${formatDateTime(row.performedAt)}`}
        </p>
        <SignedReport report={report} />
      </div>
    )}
  </Loaded>
);
