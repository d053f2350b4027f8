/*
 * Renders the last composer step as a read-only list of facts, worked out afresh from the props on
 * each render and with no state of its own. The ids in the draft are turned into names through the
 * lists in the destination prop, and the history line comes from the preview's snapshot. Vital
 * signs and transfer rows pass through the same functions that shape the request body, so they
 * follow the body's rules on what goes along.
 */
import { asText, firstOf, idOf } from '#core/kit/answers';
import { formatDateTime, formatDay } from '#core/kit/dates';
import { FactList } from '#ui/page/FactList';
import { transferSummaryRows } from '../case/transfer/transferRules';
import { includesBodyMaps, presetLabel, summarizeSharedSections } from '../services/historyScope';
import type { HistoryPreview } from '../services/referral';
import { dotted } from '../shared/joinedText';
import { historyConsentText, REFERRAL_PRIORITY_STYLES } from '../vocabulary';
import { buildReferralPayload, type ReferralDraft, vitalsSnapshot, vitalsSummaryLine } from './referralDraft';
import type { Destination } from './useDestination';

interface ReviewStepProps {
  draft: ReferralDraft;
  destination: Destination;
  preview: HistoryPreview | undefined;
  files: readonly File[];
  facilityName?: string;
  /** The vital signs could not be read. */
  lacksVitals: boolean;
}

/** Everything once more, as it will be sent. */
export function ReviewStep(props: ReviewStepProps) {
  const { draft, destination, preview, files, facilityName, lacksVitals } = props;
  const { mode, historyScope: scope, consent } = draft;
  // The raw record is narrowed as in the request body, so a value dropped there is missing here
  // too.
  const vitals = vitalsSnapshot(draft.vitals);
  const line = vitalsSummaryLine(vitals);
  const department = destination.departments.data?.find(each => idOf(each) === draft.departmentId);
  // The draft's clinician id is compared with both the user id and the entry's own id, since
  // either may have been stored.
  const doctor = destination.clinicians.data?.find(each =>
    [each.userId, each.id].includes(draft.clinicianId),
  );
  // All four entries are evaluated before one is picked by mode, hence the optional chaining on
  // parts that other modes leave unset. A directory entry wins over a typed name, as in the body.
  const to = {
    internal: facilityName || 'This facility',
    facility: draft.facility?.name,
    return: draft.returnTarget?.name,
    outside: draft.outsideEntry?.name ?? draft.outsideTyped?.name,
  }[mode];
  // Outside places have their department and clinician as free text; the other modes hold ids that
  // were looked up above.
  const receiver =
    mode === 'outside'
      ? dotted(draft.outsideDepartment, draft.outsideClinician)
      : dotted(firstOf(department?.name, department?.departmentName), asText(doctor?.name));
  const sections = preview?.snapshot ? summarizeSharedSections(preview.snapshot) : [];
  // Sections without entries are left out, so counts of 3 and 0 list only the first.
  const filled = sections.filter(({ count }) => count > 0);
  // Only an explicit false counts as a refusal; a consent not yet recorded reads as agreement, as
  // it does in the body.
  const shared =
    consent?.history === false
      ? 'Nothing: the patient does not agree'
      : dotted(
          `${presetLabel(scope?.preset)}${includesBodyMaps(scope) ? ' + body maps' : ''}`,
          filled.map(({ label, count }) => `${label} ${count}`).join(', '),
          historyConsentText(consent ?? {}),
        );
  // Taken from the built body instead of the draft, so a transfer form filled in before the
  // priority or mode changed is not shown when it would not be sent.
  const travel = buildReferralPayload(draft).transfer as
    | Parameters<typeof transferSummaryRows>[0]
    | undefined;
  return (
    <div className="rf-fields">
      <FactList
        facts={[
          ['To', dotted(to, receiver), true],
          ['Priority', REFERRAL_PRIORITY_STYLES.label(draft.priority || 'routine')],
          ['Referral date', formatDay(draft.referralDate, 'short')],
          ['Asks for', draft.adviceOnly && mode === 'facility' && 'Advice only'],
          ['Reason for referral', draft.reasonForReferral, true],
          ['Diagnosis', draft.diagnosis],
          ['Clinical summary', draft.clinicalSummary, true],
          ['Notes', draft.notes, true],
          [
            'Vital signs',
            vitals
              ? dotted(line, `measured ${formatDateTime(vitals.recordedAt)}`)
              : lacksVitals && 'Could not be loaded, and don’t go along: write them into the summary',
            true,
          ],
          ['Shared history', mode !== 'internal' && shared, true],
          ['Attachments', files.map(file => file.name).join(', '), true],
          ...(travel ? transferSummaryRows(travel) : []),
        ]}
      />
      {preview?.needsApproval && consent?.history !== false && mode !== 'internal' && (
        <p className="rf-note" data-kind="reason">
          An Admin has to approve the shared history before the referral is sent.
        </p>
      )}
    </div>
  );
}
