/*
 * Two small readouts of what is known before the doctor begins: the reason for coming, taken from
 * the patient's appointments, and the vital signs measured today. Both load by patient id through
 * `useLoaded`, under the condition that the id is not empty, and they share no state with each
 * other.
 */
import { Text } from '@mantine/core';
import { appointmentsService } from '#areas/frontdesk/services/appointmentsService';
import { patientVitals } from '#areas/patients/services/patientVitals';
import { latestVitals } from '#areas/patients/shared/vitals/latestVitals';
import { VitalChipLine } from '#areas/patients/shared/vitals/VitalsChips';
import { snapshotOf, vitalTilesOf } from '#areas/patients/shared/vitals/vitalSeverity';
import { idOf } from '#core/kit/answers';
import { getCurrentUser } from '#core/session/sessionStore';
import { useLoaded } from '#ui/data/useLoaded';
import { identityOf } from '../appointments/doctorAppointments';
import type { OrderPatient } from '../shared/orderTypes';
import { appointmentSeen } from './endAppointment';

/** Why they have come, as the desk has heard it. */
export function ToldAtDesk({ patientId }: { patientId: string }) {
  const appointment = useLoaded({
    choice: [patientId],
    when: patientId !== '',
    load: async signal => {
      // The signed-in user helps to pick the appointment whose reason counts. Spreading a missing
      // user gives an empty object, so `identityOf` gets an object even when nobody is signed in.
      const rows = await appointmentsService.getByPatient(patientId, signal);
      return { reason: appointmentSeen(rows, identityOf({ ...getCurrentUser() }))?.reasonForVisit };
    },
  });
  // While loading, after a failure and without a reason this is undefined, and the component then
  // draws nothing.
  const reason = appointment.data?.reason;
  return reason ? (
    <Text size="sm" c="dimmed">
      At registration: {reason}
    </Text>
  ) : null;
}

/** What a nurse has measured of them today: an empty field does not mean that nobody has. */
export function MeasuredBefore({ patient }: { patient: OrderPatient }) {
  const patientId = idOf(patient);
  const vitals = useLoaded({
    choice: [patientId],
    when: patientId !== '',
    // The reading is wrapped in an object so that `data` is set once the load is done, even when
    // nothing was found. The line for "none" relies on this to tell an empty answer from one still
    // awaited.
    load: async signal => ({
      found: latestVitals(await patientVitals.getLatestVitalsSnapshot(patientId, signal)),
    }),
    changes: ['patient-vitals'],
  });
  // A tile needs both a value and today's date: a pulse from yesterday is left out, as it would
  // pass for a current one.
  const tiles = vitalTilesOf(snapshotOf(vitals.data?.found ?? null), patient).filter(
    ({ shown, isOfToday }) => shown !== undefined && isOfToday,
  );
  // A failed load gets its own words, since "not measured" would then be a guess.
  const none = vitals.error ? 'Earlier readings could not be loaded.' : 'Not measured yet today.';
  return (
    <div className="vs-before">
      {tiles.length > 0 && <Text size="xs">Measured before</Text>}
      <VitalChipLine of={tiles} />
      {tiles.length === 0 && Boolean(vitals.data || vitals.error) && <Text size="xs">{none}</Text>}
    </div>
  );
}
