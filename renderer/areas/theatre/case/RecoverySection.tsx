/*
 * Shows how a patient wakes up after an operation and takes what is entered meanwhile: admission,
 * observations and discharge. RecoverySection loads the one recovery record of a booking and
 * offers the admission form while there is none. Once a record is known, InRecovery shows its
 * facts and its table, and below them either the observation form or the buttons. Readings are
 * judged by the patient's age and a pregnancy, and the form, the table and the question before
 * discharge share that judgement. After an admission or a new observation the callbacks passed
 * down reload the record held at the top.
 */
import { Button, Group, Select } from '@mantine/core';
import { Fragment, useState } from 'react';
import { usePatientRecord } from '#areas/patients/services/usePatientRecord';
import { useRosterZone } from '#areas/staff/services/useRosterClock';
import { ageDaysOf, type VitalContext } from '#core/clinical/vitalLimits';
import { facilityClock, wallTimeOf } from '#core/display/facilityTime';
import { serverNow } from '#core/http/serverTime';
import { formatDay } from '#core/kit/dates';
import { MeasureFields } from '#ui/clinical/MeasureFields';
import { SegmentChoice } from '#ui/clinical/SegmentChoice';
import { tellUnsentAlarm } from '#ui/clinical/tellUnsentAlarm';
import type { LoadedState } from '#ui/data/useLoaded';
import { StatusActions } from '#ui/dialogs/StatusActions';
import { statusActionOf } from '#ui/dialogs/statusActions';
import { useDraft } from '#ui/dialogs/useDraft';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { FactList } from '#ui/page/FactList';
import { InlineForm } from '#ui/record/InlineForm';
import { RecordSection } from '#ui/record/RecordSection';
import { OBSERVATIONS, operatingTheatresService, PARTS } from '../services/operatingTheatresService';
import type { TheatreBooking } from '../services/theatreBooking';
import { type RecoveryRecord, recoveryObservationOf } from '../services/theatreRecords';
import { useBookingPatient } from '../shared/useBookingPatient';
import { CONSCIOUSNESS_LEVELS, NAUSEA_LEVELS, RECOVERY_DESTINATIONS } from '../vocabulary';
import {
  checkRecoveryPressure,
  criticalAtLast,
  lastObserved,
  NO_OBSERVATION,
  observationBody,
  observationProblem,
  recoveryMeasures,
  scoresText,
  vitalsIn,
  vitalsText,
} from './recoveryRules';
import { useOnePart } from './useOnePart';

/**
 * Eleven entries, as both ends count: index and score are the same number, so the first is 0 and
 * the last is 10. The pain and the Aldrete score share them.
 */
const SCORES = Array.from({ length: 11 }, (_, value) => ({ value, label: String(value) }));

/** "5 Mar 2026, 2:05 PM" on the hospital's clock. */
function When({ of }: { of: string }) {
  const zone = useRosterZone();
  // The day is read from the hospital's wall time and not cut from the ISO text, which matters
  // near midnight: 2026-03-05T23:30Z is already 6 March, 1:30 AM, on a clock two hours ahead of
  // UTC. Without a day there is nothing to format, and three dashes stand instead.
  const day = wallTimeOf(of, zone)?.day;
  return day ? `${formatDay(day, 'short')}, ${facilityClock(of, zone)}` : '---';
}

/**
 * Starts with a destination already chosen, and the select cannot be cleared, so the form can be
 * sent as it opens and there is no empty destination to check for.
 */
function AdmitForm({
  booking,
  onClose,
  onDone,
}: {
  booking: TheatreBooking;
  onClose: () => void;
  onDone: () => void;
}) {
  const draft = useDraft({
    first: { postOpDestination: 'RECOVERY' },
    // A booking without a patient id sends no patientId key at all, rather than an empty one.
    save: ({ postOpDestination }) =>
      operatingTheatresService.admitToRecovery({
        bookingId: booking._id,
        ...(booking.patientId && { patientId: booking.patientId }),
        postOpDestination,
      }),
    done: 'Patient admitted to recovery',
    failed: 'Failed to admit to recovery',
    onDone: () => {
      // The reload is started but not waited for, so the form closes at once. RecoverySection
      // replaces the empty state when the new record arrives.
      onDone();
      onClose();
    },
  });
  return (
    <InlineForm draft={draft} submit="Admit" onClose={onClose}>
      <Select
        label="Post-Op Destination"
        data={RECOVERY_DESTINATIONS.options}
        allowDeselect={false}
        mb="md"
        w={260}
        {...draft.field('postOpDestination')}
      />
    </InlineForm>
  );
}

/** By what the readings are judged. After a caesarean the limits of a pregnancy hold for six weeks. */
function useJudgedBy(booking: TheatreBooking): VitalContext {
  const { patient } = useBookingPatient(booking);
  const record = usePatientRecord(booking.patientId);
  // Without a loaded patient record isPregnant is false. The limits can therefore change while the
  // screen is open: once a pregnancy is known, the same reading may be judged differently, and the
  // components using this hook render again.
  return { ageDays: ageDaysOf(patient), isPregnant: Boolean(record.data?.pregnancy) };
}

/**
 * Takes one set of scores and vitals as typed. The scores are changed one by one in the draft, but
 * the vitals are one object in it, so each change copies the others and replaces a single key.
 * Leaving out that copy would drop the readings typed before.
 */
function ObservationForm({
  recovery,
  booking,
  onClose,
  onDone,
}: {
  recovery: RecoveryRecord;
  booking: TheatreBooking;
  onClose: () => void;
  onDone: () => void;
}) {
  const judgedBy = useJudgedBy(booking);
  const fields = recoveryMeasures(judgedBy);
  const draft = useDraft({
    first: NO_OBSERVATION,
    // The whole form is judged at once and gives at most one message. It is filed under "vitals"
    // whatever it is about, and must be read back under the same key to be seen.
    check: form => {
      const problem = observationProblem(form);
      return problem ? { vitals: problem } : {};
    },
    save: async form => {
      // The same body is sent and judged. Turning it back into an observation means that the
      // critical list rests on the values as they were sent and not on the texts in the fields.
      const body = observationBody(form);
      await operatingTheatresService.addRecoveryObservation(recovery._id, body);
      return criticalAtLast([recoveryObservationOf(body)], judgedBy);
    },
    done: 'Observation recorded',
    failed: 'Failed to add observation',
    // "critical" is the list that save returned. The alarm notice comes before the form closes and
    // names the patient and the critical readings, with a general wording where the booking holds
    // no patient name.
    onDone: (critical, waits) => {
      if (waits) tellUnsentAlarm(booking.patientNameSnapshot || 'the patient', critical.join(', '));
      onDone();
      onClose();
    },
  });
  const { painScore, aldreteScore, nauseaLevel, consciousnessLevel, vitals } = draft.values;
  // The message for the form as a whole, shown below the fields. The problems beside single fields
  // come separately from checkRecoveryPressure and are worked out anew on each render. The
  // paragraph has a tabIndex of -1, so a script can move the focus to it while the Tab key passes
  // it by.
  const problem = draft.field('vitals').error as string | undefined;
  return (
    <InlineForm draft={draft} submit="Record Observation" onClose={onClose}>
      <div className="tbd-observation">
        <SegmentChoice
          label="Pain Score (0-10)"
          options={SCORES}
          value={painScore}
          onChange={value => draft.change({ painScore: value })}
        />
        <SegmentChoice
          label="Aldrete Score (0-10)"
          options={SCORES}
          value={aldreteScore}
          onChange={value => draft.change({ aldreteScore: value })}
        />
        <SegmentChoice
          label="Nausea Level"
          options={NAUSEA_LEVELS.options}
          value={nauseaLevel}
          onChange={value => draft.change({ nauseaLevel: value })}
        />
        <SegmentChoice
          label="Consciousness Level"
          options={CONSCIOUSNESS_LEVELS.options}
          value={consciousnessLevel}
          onChange={value => draft.change({ consciousnessLevel: value })}
        />
      </div>
      <div className="tbd-vitals">
        <MeasureFields
          fields={fields}
          texts={vitals}
          problems={checkRecoveryPressure(vitals)}
          disabled={draft.busy}
          onChange={(key, text) => draft.change({ vitals: { ...vitals, [key]: text } })}
        />
      </div>
      {problem && (
        <p className="tbd-warn" data-problem tabIndex={-1}>
          {problem}
        </p>
      )}
    </InlineForm>
  );
}

interface LeavingProps {
  recovery: RecoveryRecord;
  booking: TheatreBooking;
}

/** Asked while colleagues go on observing: what they write down meanwhile stands here at once. */
function Leaving({ recovery, booking }: LeavingProps) {
  // Asks for the same part as RecoverySection instead of relying on the record passed in, so the
  // text can change while the question is open. An observation that arrives now may add a critical
  // reading to the warning before anybody confirms.
  const { data } = useOnePart(
    booking._id,
    operatingTheatresService.getRecoveryByBooking,
    PARTS.recovery,
    OBSERVATIONS,
  );
  // Until this component has data of its own, the observations of the record it was opened with
  // are shown, so the question does not start out blank.
  const { observations } = data ?? recovery;
  const critical = criticalAtLast(observations, useJudgedBy(booking));
  const zone = useRosterZone();
  return (
    <>
      {`${booking.patientNameSnapshot || 'The patient'} leaves recovery, and nothing more is recorded here. `}
      {lastObserved(observations, zone)}
      {critical.length > 0 && <strong> Critical: {critical.join(', ')}.</strong>}
    </>
  );
}

/**
 * Built per booking, because the warning needs the patient's name and the request needs the
 * booking id, and neither is taken from the recovery record. The first, empty call fixes the
 * record type; the second takes the action itself.
 */
const leave = (booking: TheatreBooking) =>
  statusActionOf<RecoveryRecord>()({
    label: 'Discharge from Recovery',
    tone: 'warning',
    keep: 'Stay in recovery',
    warn: recovery => <Leaving recovery={recovery} booking={booking} />,
    // The time of discharge is taken when the action is sent, so minutes spent reading the
    // question are not lost from the stay. The number of observations is counted in the record
    // handed to this function.
    send: recovery =>
      operatingTheatresService.dischargeRecovery(
        recovery._id,
        { dischargedAt: serverNow().toISOString() },
        { bookingId: booking._id, observations: recovery.observations.length },
      ),
    done: 'Patient discharged from recovery',
    failed: 'Failed to discharge',
  });

/**
 * One row per observation, keyed by time, vitals and scores together, so that two entries of the
 * same moment with different readings stay apart. A score of 0 is shown as "0/10", since only a
 * missing one becomes dashes. A reading without a judgement is shown as plain text, with neither
 * tone nor arrow.
 */
function Observations({ recovery, booking }: { recovery: RecoveryRecord; booking: TheatreBooking }) {
  // Must stay above the early return: React needs the same hooks in the same order on each render,
  // and the list may go from empty to filled while this component is mounted.
  const judgedBy = useJudgedBy(booking);
  if (recovery.observations.length === 0) return <p className="tbd-none">No observations yet.</p>;
  return (
    <table className="tbd-table">
      <thead>
        <tr>
          <th>Time</th>
          <th>Pain</th>
          <th>Aldrete</th>
          <th>Nausea</th>
          <th>Consciousness</th>
          <th>Vitals</th>
        </tr>
      </thead>
      <tbody>
        {recovery.observations.map(each => (
          <tr key={`${each.recordedAt} ${vitalsText(each)} ${scoresText(each)}`}>
            <td>
              <When of={each.recordedAt} />
            </td>
            <td>{each.painScore ?? '---'}/10</td>
            <td>{each.aldreteScore ?? '---'}/10</td>
            <td>{NAUSEA_LEVELS.label(each.nauseaLevel) || '---'}</td>
            <td>{CONSCIOUSNESS_LEVELS.label(each.consciousnessLevel) || '---'}</td>
            <td>
              {vitalsIn(each, judgedBy).map(({ text, judged }, at) => (
                <Fragment key={text}>
                  {at > 0 && ', '}
                  <span className="tbd-vital" data-tone={judged?.tone}>
                    {text}
                    {judged?.arrow}
                  </span>
                </Fragment>
              ))}
            </td>
          </tr>
        ))}
      </tbody>
    </table>
  );
}

function InRecovery({
  recovery,
  booking,
  canManage,
  from,
}: {
  recovery: RecoveryRecord;
  booking: TheatreBooking;
  canManage: boolean;
  /**
   * Typed as unknown because the data is not read through it: it serves to reload the record and
   * is passed on to StatusActions.
   */
  from: LoadedState<unknown>;
}) {
  const [adding, setAdding] = useState(false);
  // A discharged record takes no more entries. The form and the buttons both depend on this, so if
  // a colleague discharges the patient and the record is reloaded, an open observation form
  // disappears even though "adding" is still true.
  const isOpen = canManage && recovery.status !== 'discharged';
  return (
    <>
      <FactList
        facts={[
          ['Destination', RECOVERY_DESTINATIONS.label(recovery.postOpDestination)],
          ['Status', recovery.status === 'discharged' ? 'Discharged' : 'In recovery'],
          ['Admitted At', recovery.admittedAt && <When key="in" of={recovery.admittedAt} />],
          ['Discharged At', recovery.dischargedAt && <When key="out" of={recovery.dischargedAt} />],
        ]}
      />
      <SyncPendingBadge item={recovery} />
      <h4>Observations</h4>
      <Observations recovery={recovery} booking={booking} />
      {isOpen && adding && (
        <ObservationForm
          recovery={recovery}
          booking={booking}
          onClose={() => setAdding(false)}
          onDone={() => void from.reload()}
        />
      )}
      {isOpen && !adding && (
        <Group mt="md">
          <Button size="xs" onClick={() => setAdding(true)}>
            + Add Observation
          </Button>
          <StatusActions
            of={recovery}
            actions={[leave(booking)]}
            about={booking.patientNameSnapshot}
            reload={from}
          />
        </Group>
      )}
    </>
  );
}

interface RecoverySectionProps {
  bookingId: string;
  booking: TheatreBooking;
  canManage: boolean;
}

/** How the patient wakes up: admitted once, observed until they go to their bed. */
export function RecoverySection({ bookingId, booking, canManage }: RecoverySectionProps) {
  // The admission form is handed on while no record is held and the user may manage the case. Once
  // the reload after an admission brings a record, the form is withdrawn, which keeps a second
  // admission from being entered here.
  const recovery = useOnePart(
    bookingId,
    operatingTheatresService.getRecoveryByBooking,
    PARTS.recovery,
    OBSERVATIONS,
  );
  return (
    <RecordSection
      title="Recovery (PACU)"
      from={recovery}
      failed="The recovery record could not be loaded."
      empty="No recovery record yet."
      add="Admit to Recovery"
      form={
        canManage && !recovery.data
          ? (_, close) => (
              <AdmitForm booking={booking} onClose={close} onDone={() => void recovery.reload()} />
            )
          : undefined
      }
    >
      {known => <InRecovery recovery={known} booking={booking} canManage={canManage} from={recovery} />}
    </RecordSection>
  );
}
