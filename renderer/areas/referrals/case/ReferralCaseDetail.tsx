/*
 * Shows one referral in a dialog and lets whoever opened it act on it. Loading the case also
 * acknowledges it where that action is on offer, so merely opening it can change its status. The
 * case and its events load separately, and both are held by the outer component. A change made in
 * a section comes back through one callback, which reloads the case, raises `refreshKey` for what
 * loads on its own, and tells the parent. Whether the referral stays within one facility decides
 * how the receiver is recognised, which sections appear and how the header names both ends.
 */
import { Box, Text } from '@mantine/core';
import { IconArrowRight } from '@tabler/icons-react';
import { useCallback, useEffect, useRef, useState } from 'react';
import { ReferralForms } from '#areas/forms/shared/ReferralForms';
import { asText, firstOf, idOf } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';
import { capital } from '#core/kit/words';
import { getFacilityId, type StoredSessionUser } from '#core/session/sessionStore';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { afterPatience } from '#ui/data/patience';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { mayLeave } from '#ui/dialogs/unsaved';
import { FactList } from '#ui/page/FactList';
import { Timeline } from '#ui/page/Timeline';
import { PatientTitle } from '#ui/people/PatientBar';
import { vitalsSummaryLine } from '../composer/referralDraft';
import type { Referral, ReferralEvent } from '../services/referral';
import { receivingFacilityOf, referralsService } from '../services/referralsService';
import { referredPatientOf } from '../services/referredPatient';
import { appointmentText } from '../shared/appointmentText';
import { dotted } from '../shared/joinedText';
import { describeReferralEvent } from '../shared/referralEvents';
import { formatSlaClock, REFERRAL_SLA_STATUSES } from '../shared/slaClock';
import { useReferralAllergies } from '../shared/useReferralAllergies';
import { useRefreshed } from '../shared/useRefreshed';
import {
  BYPASS_REASONS,
  historyConsentText,
  REFERRAL_PRIORITY_STYLES,
  referralStatusStyle,
} from '../vocabulary';
import { AdviceSection } from './AdviceSection';
import { Attachments } from './Attachments';
import { CaseSection } from './CaseSection';
import { ReferralDocumentsSection } from './documents/ReferralDocumentsSection';
import { RecordsElsewhereSection } from './history/RecordsElsewhereSection';
import { SharedHistorySection } from './history/SharedHistorySection';
import { NoAnswer } from './NoAnswer';
import { OverseasCaseSection } from './overseas/OverseasCaseSection';
import { ReferralActionCards } from './ReferralActionCards';
import { CounterReferralSection } from './reply/CounterReferralSection';
import { EmergencyTransferSection } from './transfer/EmergencyTransferSection';

export interface ReferralCaseDetailProps {
  referralId: string;
  user: StoredSessionUser;
  /** Opened where referrals come in: "receiver". */
  side?: 'receiver' | 'sender';
  /** The department in whose name it is opened. */
  departmentId?: string;
  onClose: () => void;
  /** Its status has changed: the list under it is out of date. */
  onStatusUpdated?: () => void;
}

/**
 * A stated pathway decides alone; the facilities are compared only where there is none. The check
 * for a sending facility matters then: with both ends unknown, undefined would equal undefined and
 * the referral would pass for internal. Without a pathway, "a" to "a" is internal, while "a" to
 * "b" or an unknown sender is not.
 */
const isInternalReferral = (referral: Referral): boolean =>
  referral.pathway
    ? referral.pathway === 'internal'
    : Boolean(referral.referredFromFacility) &&
      receivingFacilityOf(referral) === referral.referredFromFacility;

/** Within a facility only the receiving side has seen it when somebody opens it. */
function opensAsReceiver(
  referral: Referral,
  { side, departmentId, user }: Pick<ReferralCaseDetailProps, 'side' | 'departmentId' | 'user'>,
): boolean {
  // May end up empty, which is why the id comparison below is guarded: an empty id must not match
  // an empty assignee.
  const userId = idOf(user) || asText(user.userId);
  const { referredToDepartmentId, referredToClinicianId, assignedToUserId } = referral;
  // Both the department it was opened for and the user's own count. Empty ones are dropped, or a
  // user without a department would match a referral that names none.
  const own = [departmentId, asText(user.departmentId)].filter(Boolean);
  return (
    side === 'receiver' ||
    own.includes(asText(referredToDepartmentId)) ||
    (userId !== '' && [referredToClinicianId, assignedToUserId].includes(userId))
  );
}

/**
 * Between facilities the session's facility settles it, and neither `side` nor the department has
 * a say. Within one facility both ends share that id, so the comparison would be true for the
 * sender too, and the finer test is needed.
 */
const isReceiver = (referral: Referral, opened: Parameters<typeof opensAsReceiver>[1]): boolean =>
  isInternalReferral(referral)
    ? opensAsReceiver(referral, opened)
    : receivingFacilityOf(referral) === getFacilityId();

interface OpenCase {
  referral: Referral;
  /** Opening it told the other side that it was seen. */
  isAcknowledged: boolean;
}

/** One referral: what it is about, what was shared, what happened, and what can be done now. */
export function ReferralCaseDetail(props: ReferralCaseDetailProps) {
  const { referralId, user, side, departmentId, onClose, onStatusUpdated } = props;
  const [refreshKey, setRefreshKey] = useState(0);
  // Loads the case and, if it is due, acknowledges it in the same step, so that the first thing
  // drawn already has the new status. A failed `getById` fails the load; a failed acknowledgement
  // does not.
  const open = async (signal: AbortSignal): Promise<OpenCase> => {
    const referral = await referralsService.getById(referralId, signal);
    // The action must be on offer in any case. Within a facility that is not enough, because the
    // sender opening their own referral would mark it as seen, so the receiving side is checked as
    // well.
    const isSeen =
      referral.availableActions?.includes('acknowledge') &&
      (!isInternalReferral(referral) || opensAsReceiver(referral, { side, departmentId, user }));
    if (!isSeen) return { referral, isAcknowledged: false };
    // Not being able to say so keeps nobody from reading it.
    const seen = await referralsService.act(referralId, { action: 'acknowledge' }).catch(() => undefined);
    // The answer is laid over the loaded referral, so its fields win. After a failure `seen` is
    // undefined, spreading it adds nothing, and the flag stays false so that no change is
    // announced.
    return { referral: { ...referral, ...seen }, isAcknowledged: seen !== undefined };
  };
  const found = useLoaded({
    choice: [referralId],
    when: referralId !== '',
    load: open,
    changes: ['referrals'],
  });
  // Loaded apart from the case, with an error message of its own: a timeline that fails leaves the
  // rest readable.
  const events = useLoaded({
    choice: [referralId],
    when: referralId !== '',
    load: signal => referralsService.getEvents(referralId, signal),
    changes: ['referrals'],
  });
  useRefreshed(events, refreshKey);
  // Holds the newest callback so that the effect and `changed` below need not depend on it. As a
  // dependency, a parent passing a new function on each render would make the acknowledgement be
  // announced again and again.
  const tell = useRef(onStatusUpdated);
  // Has no dependency list on purpose: it runs after each render. It must stay above the next
  // effect, since effects run in order and that one reads the ref.
  useEffect(() => {
    tell.current = onStatusUpdated;
  });
  const isAcknowledged = found.data?.isAcknowledged;
  // Announces once when the flag turns true. If a later reload finds nothing left to acknowledge,
  // the flag goes back to false and the effect runs without telling anybody.
  useEffect(() => {
    if (isAcknowledged) tell.current?.();
  }, [isAcknowledged]);

  const { reload } = found;
  // The one way back for sections that changed something. The counter is raised from its previous
  // value, so two changes in quick succession count as two, and the callback stays the same
  // function for as long as `reload` does.
  const changed = useCallback(() => {
    void reload();
    setRefreshKey(before => before + 1);
    tell.current?.();
  }, [reload]);

  // Undefined until the case has loaded. The hook below is still called then, as hooks may not
  // depend on a condition, and the title falls back to "Referral".
  const referral = found.data?.referral;
  const allergies = useReferralAllergies(referral);
  const patient = referredPatientOf(referral);
  const title = asText(referral?.referralNumber) || 'Referral';
  return (
    <Dialog
      title={
        referral ? (
          <PatientTitle title={title} patient={patient} allergies={allergies} />
        ) : (
          // As high as with the patient's line.
          <span className="pt-title">
            {title} <span className="pt-line">…</span>
          </span>
        )
      }
      size={1120}
      onClose={onClose}
      // Its sections hold forms of their own.
      onLeave={async close => {
        // The dialog closes only after a yes; otherwise it stays open with what was typed.
        if (await mayLeave()) close();
      }}
    >
      <Loaded
        from={found}
        failed="Failed to load referral details."
        // As high as nearly every case: the dialog must not grow under the pointer.
        skeleton={
          <Box h="calc(100vh - 220px)">
            <SkeletonRows />
          </Box>
        }
      >
        {({ referral: shown }) => (
          <Case
            referral={shown}
            isReceived={isReceiver(shown, { side, departmentId, user })}
            events={events}
            refreshKey={refreshKey}
            onChanged={changed}
          />
        )}
      </Loaded>
    </Dialog>
  );
}

interface CaseProps {
  referral: Referral;
  /** It has come to whoever opens it. */
  isReceived: boolean;
  /**
   * The whole loader and not just its rows, because the timeline also needs its loading and failed
   * states.
   */
  events: ReturnType<typeof useLoaded<ReferralEvent[]>>;
  refreshKey: number;
  onChanged: () => void;
}

/**
 * Takes the first matching event in the order in which the list came. The optional steps let it be
 * called while the events are still loading or when nothing was asked.
 */
const questionIn = (events: readonly ReferralEvent[] | undefined): string =>
  asText(events?.find(each => each.action === 'request_info')?.metadata?.question);

function Case({ referral, isReceived, events, refreshKey, onChanged }: CaseProps) {
  // Set by the reply section and read by the action cards in the other column, which is why it
  // lives here. It counts there only while "complete" is among the available actions.
  const [isReplying, setIsReplying] = useState(false);
  const id = idOf(referral);
  const shared = { referral, refreshKey, onChanged };
  const patientId = referral.patientId || idOf(referral.patient);
  const patientName = referredPatientOf(referral).name;
  // Emergency transfer, shared history and records elsewhere are shown only for referrals between
  // facilities.
  const isNetwork = !isInternalReferral(referral);
  // Not about the person referred: it starts true and turns false when `afterPatience` calls back.
  // The attribute is then left out altogether, as undefined removes it where false would be
  // written as text.
  const [isPatient, setPatient] = useState(true);
  useEffect(() => afterPatience(() => setPatient(false)), []);
  return (
    <div className="rf-case" data-patient={isPatient || undefined}>
      <div>
        <About referral={referral} />
        <NoAnswer referral={referral} />
        <AdviceSection referral={referral} />
        {isNetwork && <EmergencyTransferSection {...shared} />}
        <OverseasCaseSection {...shared} />
        <CounterReferralSection {...shared} onEditingChange={setIsReplying} />
        {isNetwork && <SharedHistorySection referralId={id} refreshKey={refreshKey} onChanged={onChanged} />}
        <Attachments referral={referral} onChanged={onChanged} />
        <ReferralDocumentsSection referral={referral} />
        {isNetwork && (
          <RecordsElsewhereSection patientId={patientId} patientName={patientName} referralId={id} />
        )}
      </div>
      <div>
        {isReceived && referral.availableActions?.length ? (
          <ReferralForms
            referralId={id}
            patientId={patientId}
            departmentId={asText(referral.referredToDepartmentId) || undefined}
          />
        ) : null}
        <ReferralActionCards
          referral={referral}
          question={questionIn(events.data)}
          isReplying={isReplying && referral.availableActions?.includes('complete')}
          onDone={onChanged}
        />
        <CaseSection title="What happened">
          <Loaded from={events} failed="The timeline could not be loaded.">
            {rows => (
              <Timeline
                first={8}
                events={rows.map(each => ({ id: idOf(each) || undefined, ...describeReferralEvent(each) }))}
              />
            )}
          </Loaded>
        </CaseSection>
      </div>
    </div>
  );
}

function About({ referral }: { referral: Referral }) {
  const { status, priority, channel, slaDueAt, vitalsSnapshot, patientConsent } = referral;
  // The clock needs both a status that has a deadline and a channel other than external. Otherwise
  // it is an empty string, which hides it in the header.
  const isRunning = channel !== 'external' && REFERRAL_SLA_STATUSES.includes(asText(status));
  const clock = isRunning ? formatSlaClock(slaDueAt) : '';
  const style = referralStatusStyle(status);
  const here = getFacilityId();
  // The id must exist before it is compared, or a missing id would match a session without a
  // facility. An unnamed facility reads "This facility (you)" when it is the user's own and "—"
  // when it is not.
  const facility = (id: string | undefined, name: string | undefined) =>
    id && id === here ? `${name || 'This facility'} (you)` : name || '—';
  const isInternal = isInternalReferral(referral);
  const to = receivingFacilityOf(referral);
  // Used for the small line only between facilities, where the bold line holds the facility.
  // Within one facility the department moves up to the bold line and the clinician stands alone.
  const from = dotted(
    referral.fromDepartmentName,
    referral.referringClinician?.name ?? referral.referrerName,
  );
  const into = dotted(
    firstOf(referral.toDepartmentName, referral.referredToDepartmentName),
    firstOf(referral.assigneeName, referral.referredToClinicianName),
  );
  // Also decides whether the time of measurement is shown: without a summary the whole fact stays
  // empty instead of giving a bare date.
  const vitals = vitalsSummaryLine(vitalsSnapshot);
  return (
    <section className="rf-section">
      <header className="rf-flow">
        <span>
          <b>
            {isInternal
              ? referral.fromDepartmentName || '—'
              : facility(referral.referredFromFacility, referral.referredFromFacilityName)}
          </b>
          <small>{isInternal ? referral.referringClinician?.name : from}</small>
        </span>
        <IconArrowRight size={18} aria-label="to" />
        <span>
          <b>
            {isInternal
              ? referral.toDepartmentName || '—'
              : facility(to, referral.referredToFacilityName || referral.externalFacilitySnapshot?.name)}
          </b>
          <small>
            {isInternal ? referral.assigneeName : into || (channel === 'external' && 'outside Velto')}
          </small>
        </span>
        <span className="rf-tags">
          <REFERRAL_PRIORITY_STYLES.Badge of={priority || 'routine'} />
          <Tag color={style.color}>{style.label}</Tag>
          {clock && (
            <Text span size="xs" className={clock.endsWith('late') ? 'rf-late' : ''}>
              {clock}
            </Text>
          )}
        </span>
      </header>
      <FactList
        facts={[
          [
            'Reason for referral',
            firstOf(referral.reasonForReferral, referral.reason, referral.reasonShort),
            true,
          ],
          ['Clinical summary', referral.clinicalSummary, true],
          ['Diagnosis', referral.diagnosis],
          ['Notes', asText(referral.notes), true],
          ['Current medicines', referral.currentMedications, true],
          [
            'Vital signs',
            vitals && dotted(vitals, formatDateTime(vitalsSnapshot?.recordedAt, 'short', '')),
            true,
          ],
          [
            'Skips a level',
            dotted(BYPASS_REASONS.label(referral.bypassReasonCode), referral.bypassNote),
            true,
          ],
          [
            'Sharing the history',
            !isInternal && patientConsent && capital(historyConsentText(patientConsent)),
          ],
          ['Appointment', appointmentText(referral)],
          ['Sent', referral.sentAt && formatDateTime(referral.sentAt)],
        ]}
      />
    </section>
  );
}
