/*
 * Defines what an administrator can do with a case, as data for the shared status dialogs: what is
 * asked, shown, warned about, sent and reported. The table at the end maps each status to its
 * actions, and the case detail picks from it by the current status; finalized and cancelled have
 * no entry. Every send goes through one helper that announces a change to the deaths after the
 * service has answered. Comparing the autopsy with the death record decides whether the findings
 * can be applied and what the finalize dialog warns about.
 */
import { Alert, Text } from '@mantine/core';
import { emitDataChanged } from '#core/events/dataChanged';
import { type StatusAction, statusActionOf } from '#ui/dialogs/statusActions';
import type { PostmortemCase } from '../../services/postmortem';
import { postmortemService } from '../../services/postmortemService';
import { POSTMORTEM_PRIORITIES } from '../../vocabulary';
import { compareAutopsyWithDeathRecord, differsFromRecord } from './compareAutopsy';

/**
 * Fixes the record type once, so the callbacks of each action below are typed for a case.
 */
const step = statusActionOf<PostmortemCase>();

/** The death record changes along with the case. */
async function taken(work: Promise<PostmortemCase>): Promise<PostmortemCase> {
  // Waiting comes first: if the service call fails, the error passes on and no change is
  // announced. Announcing earlier could make listeners reload the old state.
  const answer = await work;
  emitDataChanged('deaths', 'update');
  return answer;
}

/**
 * The caller supplies the fallback because its capital letter depends on the place: "The doctor"
 * opens a sentence, "the doctor" stands within one.
 */
const doctorOf = (found: PostmortemCase, other: string) => found.assignedDoctorName || other;
/**
 * Spread first in every action, so an action can override any of these defaults.
 */
const online = { needsConnection: true, keep: 'Back', failed: 'Could not save. Please try again.' } as const;

const review = step({
  ...online,
  label: 'Review',
  title: 'Review autopsy findings',
  submit: 'Mark as reviewed',
  tone: 'main',
  warn: false,
  // Both fields start from what the case already holds, so notes kept from an earlier review are
  // edited rather than silently replaced.
  ask: found => ({
    adminNotes: {
      kind: 'note',
      label: 'Admin notes (optional)',
      first: found.adminNotes,
      placeholder: 'Anything the record should note about this review',
    },
    attachToPatientProfile: {
      kind: 'check',
      label: 'Attach the autopsy report to the patient profile',
      first: found.attachedToPatientProfile,
    },
  }),
  show: () => (
    <Text size="sm" c="gray.7" mb="md">
      Reviewing doesn't change the death record. Use "Apply to death record" if the autopsy revised the cause.
    </Text>
  ),
  // Notes are left out only if there are none now and were none before. The checkbox is compared
  // with true, so an unanswered one is sent as false.
  send: (found, { adminNotes, attachToPatientProfile }) =>
    taken(
      postmortemService.review(found, {
        // Emptied notes are sent as such: left out, the old ones would stay.
        ...((adminNotes || found.adminNotes) && { adminNotes: String(adminNotes ?? '') }),
        attachToPatientProfile: attachToPatientProfile === true,
      }),
    ),
  done: ({ caseNumber }) => `Autopsy ${caseNumber} reviewed — the examining doctor has been notified.`,
});

/**
 * Lists every compared field, changed or not. The data attribute is undefined for an unchanged
 * row, so React omits it and only changed rows can be picked out by it.
 */
const Comparison = ({ found }: { found: PostmortemCase }) => (
  <table className="pm-compare">
    <thead>
      <tr>
        <th>Field</th>
        <th>Currently on record</th>
        <th>From autopsy</th>
      </tr>
    </thead>
    <tbody>
      {compareAutopsyWithDeathRecord(found).map(({ label, from, to, isChanged }) => (
        <tr key={label} data-changed={isChanged || undefined}>
          <th>{label}</th>
          <td>{from || '—'}</td>
          <td>{to || '—'}</td>
        </tr>
      ))}
    </tbody>
  </table>
);

const apply = step({
  ...online,
  label: 'Apply to death record',
  title: 'Apply findings to death record',
  submit: 'Update death record',
  // Shares its condition with blocked below, so exactly one of the two texts applies: a warning of
  // overwriting, or the reason why there is nothing to do.
  warn: found =>
    differsFromRecord(found) && 'Highlighted rows will be overwritten on the death registration.',
  show: found => <Comparison found={found} />,
  blocked: found =>
    differsFromRecord(found) ? undefined : 'The autopsy confirms the recorded cause — nothing to change.',
  send: found => taken(postmortemService.applyToDeathRecord(found)),
  done: 'Death record updated with the autopsy findings.',
});

const finalize = step({
  ...online,
  label: 'Finalize',
  title: 'Finalize autopsy',
  tone: 'main',
  // A remaining difference is only pointed out and doesn't block, since leaving the recorded cause
  // as it is may be intended.
  warn: found => (
    <>
      This locks case <b>{found.caseNumber}</b>. Any certificate hold placed by this autopsy will be released.
      {differsFromRecord(found) && (
        <>
          <br />
          The death record still differs from the autopsy findings. Apply them first if the cause was revised.
        </>
      )}
    </>
  ),
  send: found => taken(postmortemService.finalize(found)),
  // Reads the history of the answer, not of the case the dialog was opened with, because the
  // finalizing entry comes into being with this very step.
  done: ({ caseNumber }, answer) => {
    const last = (answer as PostmortemCase).history.findLast(({ action }) => action === 'finalized');
    // The certificate is mentioned only if the entry explicitly records a released hold. Without
    // that, the message ends after "finalized".
    const isFree = last?.details.certificateHoldReleased === true;
    return `Autopsy ${caseNumber} finalized${isFree ? ' — the death certificate can now be issued' : ''}.`;
  },
});

const cancel = step({
  ...online,
  label: 'Cancel autopsy',
  tone: 'critical',
  // The sentence about the doctor is put in front only if one is assigned; the one about the hold
  // always stands.
  warn: found =>
    `${found.assignedDoctorId ? "The doctor's task will be cancelled and they will be notified. " : ''}Any certificate hold placed by this autopsy is released.`,
  ask: {
    reason: {
      kind: 'reason',
      label: 'Reason',
      placeholder: 'e.g. Family objection upheld, coroner withdrew the request',
    },
  },
  send: (found, { reason }) => taken(postmortemService.cancel(found, reason)),
  done: ({ caseNumber }) => `Autopsy ${caseNumber} cancelled.`,
});

/**
 * The position in this list serves as the rank, so the order of the codes in the vocabulary
 * matters here: a later code counts as more pressing.
 */
const RANKS: readonly string[] = POSTMORTEM_PRIORITIES.codes;

const changePriority = step({
  ...online,
  label: 'Change priority',
  submit: 'Save priority',
  warn: false,
  ask: found => ({
    priority: {
      kind: 'choice',
      label: 'Priority',
      options: POSTMORTEM_PRIORITIES.options,
      first: found.priority,
    },
    note: { kind: 'note', label: 'Note (optional)' },
  }),
  // Choosing the present priority again is refused, which spares the history a change that changes
  // nothing.
  check: ({ priority }, found) =>
    priority === found.priority ? { priority: 'The case has this priority already.' } : {},
  // Shown only if there is a doctor to notify and the rank rises: from position 0 to 2 it appears,
  // from 2 to 0 it doesn't. A present code missing from the list has position -1, so any listed
  // choice counts as a rise.
  show: (found, { priority }) =>
    found.assignedDoctorId &&
    RANKS.indexOf(String(priority)) > RANKS.indexOf(found.priority) && (
      <Alert color="info" mb="md">
        The examining doctor will be notified of the escalation.
      </Alert>
    ),
  // An empty note is left out of the request altogether.
  send: (found, { priority, note }) =>
    taken(
      postmortemService.updatePriority(found, {
        priority: String(priority),
        ...(note ? { note: String(note) } : {}),
      }),
    ),
  // Names the priority in the service's answer, so the message tells what was stored rather than
  // what was picked.
  done: (_found, answer) =>
    `Priority set to ${POSTMORTEM_PRIORITIES.label((answer as PostmortemCase).priority)}.`,
});

const returnToDoctor = step({
  ...online,
  label: 'Return to doctor',
  title: 'Return to doctor for revision',
  // Each sentence has its own condition, and several can stand together: a reviewed case with a
  // report warns of both losses. If none applies, the expression is falsy and there is no warning
  // at all.
  warn: found =>
    (found.reportDocumentId || found.status === 'reviewed' || found.deathRecord.isReleased) && (
      <>
        {found.deathRecord.isReleased &&
          'The body has left the hospital: only what was kept can be examined again. '}
        {found.reportDocumentId && 'The issued report will be voided. '}
        {found.status === 'reviewed' && 'The review is cleared — review again after resubmission.'}
      </>
    ),
  ask: {
    reason: {
      kind: 'reason',
      label: 'What should the doctor revise?',
      placeholder: 'e.g. Repeat toxicology — the first sample was contaminated',
    },
  },
  // Tells the administrator that returning a case keeps the findings but not the signature, which
  // has to be given anew.
  show: found => (
    <Text size="sm" c="gray.7" mb="md">
      {doctorOf(found, 'The doctor')} can edit the examination again and must re-sign before resubmitting.
      Their findings are kept. They get a notification and a new task.
    </Text>
  ),
  // The reason goes along as the doctor's instruction on what to revise.
  send: (found, { reason }) => taken(postmortemService.returnToDoctor(found, reason)),
  done: found => `Autopsy ${found.caseNumber} returned to ${doctorOf(found, 'the doctor')}.`,
});

/** What an administrator may do in each state, the usual next step first. */
export const AUTOPSY_ADMIN_ACTIONS: Readonly<Record<string, readonly StatusAction<PostmortemCase>[]>> = {
  pending: [changePriority, cancel],
  assigned: [changePriority, cancel],
  in_progress: [changePriority, cancel],
  completed: [review, apply, returnToDoctor],
  reviewed: [apply, finalize, returnToDoctor],
};
