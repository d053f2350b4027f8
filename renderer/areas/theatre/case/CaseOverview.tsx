/*
 * Shows one theatre booking at a glance: its open status steps, blockers and facts, then cards on
 * the patient and the surgeon's preferences while the operation is not over. The booking is a prop
 * and is not copied into state, so a saved change appears once the parent hands down a newer one;
 * the consent box passes a reload for this, and the status steps call onChanged. Two hooks turn
 * bed ids into text through one shared lookup, which an empty id keeps idle. Checklist, counts and
 * time zone come ready from the open case.
 */
import { Alert, Checkbox } from '@mantine/core';
import { PatientFormsBar } from '#areas/forms/shared/PatientFormsBar';
import { bedManagementService } from '#areas/inpatient/services/bedManagementService';
import { hoursAndMinutes } from '#core/display/lengths';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { StatusActions } from '#ui/dialogs/StatusActions';
import { FactList } from '#ui/page/FactList';
import { PageCard } from '#ui/page/PageCard';
import { isOver } from '../administration/bookingWindows';
import { formatRequestRequirements } from '../administration/requestRules';
import { operatingTheatresService } from '../services/operatingTheatresService';
import { type TheatreBooking, timesOf } from '../services/theatreBooking';
import { aboutOperation, blockerTexts, isCalledOff, reasonOf, startText } from '../shared/caseRules';
import { useStateMachine } from '../shared/useStateMachine';
import {
  BOOKING_CANCEL_SOURCES,
  BOOKING_URGENCIES,
  POST_OP_BED_PREFERENCES,
  SURGICAL_OUTCOMES,
} from '../vocabulary';
import { CasePatient } from './CasePatient';
import { CasePreferences } from './CasePreferences';
import { caseActions } from './caseActions';
import type { OpenCase } from './useCase';

interface CaseOverviewProps {
  booking: TheatreBooking;
  state: OpenCase;
  /**
   * Decides both whether the status steps are offered and whether consent is a checkbox or plain
   * text.
   */
  canManage: boolean;
  onChanged: () => void;
}

/**
 * An empty list gives an empty string here, with no placeholder of its own.
 */
const names = (people: readonly { name: string }[]) => people.map(({ name }) => name).join(', ');

interface ConsentProps {
  booking: TheatreBooking;
  canManage: boolean;
  reload: OpenCase['booking'];
}

/**
 * The action hook stands before the early return, so the order of hooks stays the same when the
 * booking changes from editable to read-only.
 */
function Consent({ booking, canManage, reload }: ConsentProps) {
  const set = useAction((given: boolean) => operatingTheatresService.setConsent(booking._id, given), {
    done: 'Consent saved.',
    reload,
  });
  // Consent can be changed only before the operation begins. At 'in_progress', for example, even
  // somebody who can manage the booking reads 'Obtained' or 'Not recorded'.
  const isOpen = canManage && ['scheduled', 'confirmed'].includes(booking.status);
  if (!isOpen) return booking.consentObtained ? 'Obtained' : 'Not recorded';
  // While a save runs, the box shows the value being saved, then the booking's own again. The
  // fallback has to be ?? and not ||: unticking sends false, which must win over a consentObtained
  // that is still true.
  return (
    <>
      <Checkbox
        label="Written consent obtained"
        checked={set.running?.[0] ?? booking.consentObtained}
        disabled={set.busy}
        onChange={event => void set.run(event.currentTarget.checked)}
      />
      <ActionError of={set} />
    </>
  );
}

/** "Surgical Ward, SW-04", once it is known. */
function useBedName(bedId: string): string {
  // Hooks can't be called conditionally, so callers with nothing to look up pass an empty id and
  // the request is held back by the when option.
  const { data } = useLoaded({
    choice: [bedId],
    when: bedId !== '',
    load: signal => bedManagementService.getById(bedId, signal),
  });
  // An empty id gives an empty string at once. A known id also gives one until the bed has
  // arrived, so callers that must tell "no bed" from "name not known yet" have to test the id. A
  // bed without a ward name reads just "SW-04".
  return bedId && [data?.wardName, data?.bedNumber].filter(Boolean).join(', ');
}

/** Ward and bed after the operation; nothing of somebody who died in theatre. */
function useWhereTo({ outcome, postOpDestination, postOpBedId }: TheatreBooking): string {
  const isAlive = outcome !== 'death_on_table';
  // After a death the id is replaced by an empty one, so no bed is looked up at all.
  const bed = useBedName(isAlive ? postOpBedId : '');
  if (!isAlive) return '';
  // The same bed wins over any bed id. Otherwise the bed's name is preferred, and until it is
  // known the destination stands in for it in capitals: 'ward' would read 'WARD'.
  return postOpDestination === 'same_bed' ? 'Same bed' : bed || postOpDestination.toUpperCase();
}

/** Whether it is a major case, and which bed is kept for afterwards while it is still to be done. */
function useMajorCase({ isMajorCase, status, plannedPostOpBedId }: TheatreBooking): string {
  // A kept bed matters only while the major case is still ahead or running. Once it is over, the
  // text is a plain 'Yes' and no bed is requested.
  const isOpen = isMajorCase && !isOver({ status });
  const bed = useBedName(isOpen ? plannedPostOpBedId : '');
  if (!isOpen) return isMajorCase ? 'Yes' : '';
  // Tests the id and not the name, because the name is also empty while the bed is loading.
  // Otherwise a kept bed would be reported as missing for a moment.
  if (!plannedPostOpBedId) return 'Yes, no bed is kept';
  return bed ? `Yes, bed kept: ${bed}` : 'Yes, a bed is kept';
}

/** What is planned and agreed on, and the next steps. */
export function CaseOverview({ booking, state, canManage, onChanged }: CaseOverviewProps) {
  const machine = useStateMachine();
  const { requirements } = booking;
  // minutes can be undefined, and the Duration entry is then false. The test is against undefined,
  // so a length of 0 would still be written out.
  const { minutes } = timesOf(booking);
  const wentTo = useWhereTo(booking);
  const majorCase = useMajorCase(booking);
  // Once the booking is over, the patient and preference cards go, while the forms bar stays as
  // long as there is a patientId. A booking without a patient can still show the preference card.
  return (
    <div className="tbd-overview">
      <PageCard
        title="Operation"
        tools={
          canManage && (
            <StatusActions
              of={{
                booking,
                checklist: state.checklist.data,
                counts: state.counts.data,
                zone: state.zone,
                isLoading: state.checklist.loading || state.counts.loading,
              }}
              actions={caseActions(booking, machine, onChanged)}
              about={aboutOperation(booking)}
              onDone={onChanged}
            />
          )
        }
      >
        {booking.outcome === 'death_on_table' && (
          <Alert color="red" title="Death on table" mb="md">
            The death of {booking.patientNameSnapshot} has to be registered.
          </Alert>
        )}
        {booking.blockers.length > 0 && (
          <p className="tbd-blockers">
            {blockerTexts(booking).map(text => (
              <Tag key={text} color="warning" title={`Blocked: ${text}`}>
                {text}
              </Tag>
            ))}
          </p>
        )}
        <FactList
          facts={[
            ['Booking', booking.bookingNumber],
            ['Planned', startText(booking.scheduledStart, state.zone)],
            ['Duration', minutes !== undefined && hoursAndMinutes(minutes)],
            ['Theatre', booking.theatreName || 'To be assigned'],
            ['Urgency', BOOKING_URGENCIES.label(booking.urgency)],
            ['Major case', majorCase],
            ['Surgeon', booking.surgeonNameSnapshot || 'No surgeon'],
            ['Anaesthetist', booking.anesthetistNameSnapshot || 'Not assigned'],
            ['Assisting', names(booking.assistingSurgeons)],
            ['Nursing', names(booking.nursingStaff)],
            [
              'Consent',
              <Consent key="consent" booking={booking} canManage={canManage} reload={state.booking} />,
            ],
            [
              'Nurse pre-op checks',
              booking.nursePreOpReady
                ? ['Ready', booking.nursePreOpByName].filter(Boolean).join(' — ')
                : 'Not confirmed',
            ],
            ['Requested post-op destination', POST_OP_BED_PREFERENCES.label(requirements.postOpDestination)],
            ['Outcome', SURGICAL_OUTCOMES.label(booking.outcome)],
            ['Went to', wentTo],
            ['Diagnosis', booking.preOpDiagnosis],
            ['Indication', booking.indications, true],
            // The destination stands above, beside where the patient went.
            ...formatRequestRequirements({ ...requirements, postOpDestination: '' }),
            ['Notes', booking.notes, true],
            ['Reason', reasonOf(booking), true],
            [
              'Initiated by',
              isCalledOff(booking) && BOOKING_CANCEL_SOURCES.label(booking.cancellationSource),
            ],
          ]}
        />
      </PageCard>
      {booking.patientId && !isOver(booking) && <CasePatient booking={booking} />}
      {!isOver(booking) && <CasePreferences booking={booking} />}
      {booking.patientId && (
        <PatientFormsBar
          touchpoint="patient.chart"
          patientId={booking.patientId}
          title="Forms of this patient"
        />
      )}
    </div>
  );
}
