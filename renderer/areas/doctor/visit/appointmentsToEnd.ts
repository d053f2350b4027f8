import { keptItem } from '#core/cache/keptItem';
import { isOfflineError } from '#core/http/ApiError';
import { asText, isRecord } from '#core/kit/answers';
import { addDays, today } from '#core/kit/dates';
import { getServerIdForLocalId } from '#core/offline/database';
import { isLocalId } from '#core/offline/localIds';
import { getFacilityId } from '#core/session/facilityContext';
import { getCurrentUser } from '#core/session/sessionStore';

interface SeenPatient {
  patientId: string;
  name: string;
  visitId: string;
  /** On which they were seen. */
  day: string;
}

/** Of this facility: another one would say that it knows no such appointment. */
const seenPatients = () =>
  keptItem<SeenPatient[]>(
    `velto_appointments_to_end_${asText(getCurrentUser()?.id)}_${getFacilityId() ?? ''}`,
    stored => (Array.isArray(stored) ? (stored.filter(isRecord) as unknown as SeenPatient[]) : []),
  );

/** Its author may have given the visit up. */
const LONGEST_DAYS = 14;

async function tell({ name }: SeenPatient): Promise<void> {
  const { Toast } = await import('#ui/feedback/Toast');
  Toast.error(`The appointment of ${name} may still run: end it under “Appointments”.`);
}

let underWay: Promise<void> | undefined;

async function endThem(): Promise<void> {
  const kept = seenPatients();
  for (const seen of kept.read()) {
    const { visitId, patientId, day } = seen;
    const drop = () =>
      void kept.write(kept.read().filter(each => each.visitId !== visitId || each.patientId !== patientId));
    if (day < addDays(today(), -LONGEST_DAYS)) drop();
    // Ended before its visit has arrived, the appointment would take the open visit along.
    else if (!isLocalId(visitId) || (await getServerIdForLocalId(visitId)))
      try {
        const { endAppointment } = await import('./endAppointment');
        await endAppointment(patientId, day);
        drop();
      } catch (error) {
        if (isOfflineError(error)) continue;
        drop();
        await tell(seen);
      }
  }
}

/** Ends the appointments of those whose visits their server has. */
export function endSeenAppointments(): Promise<void> {
  underWay ??= endThem().finally(() => {
    underWay = undefined;
  });
  return underWay;
}

/** At once, or as soon as there is a connection: until then nobody can look up which appointment it was. */
export async function endAppointmentOf(seen: SeenPatient): Promise<void> {
  const kept = seenPatients();
  if (!kept.write([...kept.read(), seen])) return tell(seen);
  await underWay;
  await endSeenAppointments();
}
