import { bedManagementService } from '#areas/inpatient/services/bedManagementService';
import { normalizeWardDepartmentIds } from '#areas/inpatient/services/bedRecords';
import { isActiveStay } from '#areas/inpatient/services/stay';
import { loadAdmissions, useAdmissions } from '#areas/patients/shared/usePresentVisit';
import { callNote, inLine, onCallDay } from '#areas/staff/services/onCallDay';
import { type OnCallEntry, ROSTERS, rosterService } from '#areas/staff/services/rosterService';
import { staffService } from '#areas/staff/services/staffService';
import { useRosterClock } from '#areas/staff/services/useRosterClock';
import { asText, type Fields, firstOf, isRecord, listOf } from '#core/kit/answers';
import { isDoctorAmong } from '#core/kit/roles';
import { NOW_AND_THEN, useLoaded } from '#ui/data/useLoaded';
import { type AvailabilityBadge, staffAvailabilityBadge } from '../services/staffAvailability';
import { type FlagContact, loadDoctorDirectory, loadTreatingDoctors } from './doctorContacts';

interface Duty {
  /** The roster of now by account. */
  rows: ReadonlyMap<string, Fields>;
  /** Else it tells of the nurses alone, and who stands nowhere in it may be here. */
  hasDoctors: boolean;
}

async function loadDuty(signal: AbortSignal): Promise<Duty> {
  const rows = listOf(await staffService.getStaffAvailability({}, signal)).filter(isRecord);
  return {
    rows: new Map(rows.map(row => [asText(firstOf(row.userId, row.staffId)), row])),
    hasDoctors: rows.some(row => isDoctorAmong([asText(row.role)]) && row.status !== 'on_leave'),
  };
}

/** False for whom nobody knows about as well. */
export const isOnDuty = ({ status }: AvailabilityBadge): boolean => ['on_shift', 'on_break'].includes(status);
export const isOffDuty = (badge: AvailabilityBadge): boolean =>
  badge.status !== 'unknown' && !isOnDuty(badge);

export const useDoctorDirectory = (when = true) =>
  useLoaded({ shared: 'doctors of the facility', when, load: loadDoctorDirectory });

/**
 * Doctors of the patient's ward and departments first, in the order of `places`, then the other ones of the whole house, then
 * those of other units.
 */
export function nearestFirst(
  entries: readonly OnCallEntry[],
  places: readonly (string | undefined)[],
  doctors: readonly Pick<FlagContact, 'id' | 'departmentId'>[],
): OnCallEntry[] {
  const distance = ({ unitId, userId, departmentId }: OnCallEntry) => {
    const doctor = doctors.find(({ id }) => id === userId);
    const near = places.indexOf(unitId || doctor?.departmentId || departmentId || 'nowhere');
    const away = near >= 0 ? near : places.length + Number(unitId !== '');
    return away + (doctor ? 0 : places.length + 2);
  };
  return inLine(entries).sort((a, b) => distance(a) - distance(b));
}

/**
 * Whom to ring today. The medicine round asks for it before anybody needs it: at the bedside the line may be lost, and the
 * number is on the device.
 */
export function useOnCallList(when = true) {
  const { now, morning } = useRosterClock();
  const date = onCallDay(now, morning);
  return useLoaded({
    choice: [date],
    when,
    load: signal => rosterService.getOnCallLadder({ date }, signal),
    changes: [ROSTERS],
    every: NOW_AND_THEN,
  });
}

/** Who treats a patient, and whose ward they lie in: asked for ahead like the list, so that the right one on call is named. */
export async function keepDoctorsOf(patientId: string): Promise<void> {
  const [stays] = await Promise.all([loadAdmissions(patientId), loadTreatingDoctors(patientId)]);
  const wardId = stays.find(isActiveStay)?.wardId;
  if (wardId) await bedManagementService.getWardById(wardId);
}

/** Who treats a patient, who of them is at work, and whom to ring while none of them is. */
export function useDoctorsNow(patientId: string) {
  const treating = useLoaded({
    choice: [patientId],
    when: patientId !== '',
    load: signal => loadTreatingDoctors(patientId, signal),
  });
  const duty = useLoaded({ load: loadDuty });
  // A copy of this device tells who was here when it was made.
  const isUnread = duty.fromCache || (!duty.data && Boolean(duty.error));
  const dutyOf = (id: string) => {
    const { rows, hasDoctors } = duty.data ?? {};
    const isKnown = !isUnread && rows && (hasDoctors || rows.has(id));
    return staffAvailabilityBadge(id, isKnown ? rows : null);
  };
  const team = treating.data ?? [];
  const isAlone = !duty.loading && !treating.loading && !team.some(({ id }) => isOnDuty(dutyOf(id)));

  const ladder = useOnCallList(isAlone);
  const directory = useDoctorDirectory(isAlone);
  const stays = useAdmissions(isAlone ? patientId : '');
  const stay = stays.data?.find(isActiveStay);
  const wardId = stay?.wardId ?? '';
  const ward = useLoaded({
    choice: [wardId],
    when: wardId !== '',
    load: signal => bedManagementService.getWardById(wardId, signal),
  });
  const isSorted = !directory.loading && !stays.loading && !ward.loading;
  // Whoever was admitted by another department still stands under its name.
  const places = [
    wardId,
    stay?.departmentId,
    ...normalizeWardDepartmentIds(ward.data),
    ...team.map(({ departmentId }) => departmentId),
  ];
  const line = isSorted && ladder.data ? nearestFirst(ladder.data, places, directory.data ?? []) : undefined;
  return {
    treating,
    team,
    duty,
    dutyOf,
    /** The roster of now could not be read. */
    isUnread,
    /** Nobody of them is known to be at work. */
    isAlone,
    /** First in line first. */
    onCall: { data: line, error: ladder.error, waiting: ladder.waiting },
    isKnown: !treating.loading && !duty.loading && !ladder.loading && isSorted,
  };
}

interface Prescriber {
  name: string;
  duty: 'on' | 'off' | 'unknown';
}

/** Whom a nurse calls about an order, for "call …": at night its prescriber is at home. */
export function whomToCall(
  prescriber: Prescriber,
  atWork?: Pick<FlagContact, 'name'>,
  onCall?: Pick<OnCallEntry, 'name' | 'phone' | 'status' | 'releasedAt'>,
): string {
  const named = ['the prescriber', prescriber.name].filter(Boolean).join(', ');
  if (prescriber.duty === 'on') return named;
  // A number that is read out stands in one line.
  const phone = onCall?.phone.replaceAll(' ', '\u00a0');
  const ringing = onCall && [onCall.name, 'on call', phone, callNote(onCall)];
  const other = (atWork ? [atWork.name, 'who treats them'] : (ringing ?? [])).filter(Boolean).join(', ');
  if (prescriber.duty === 'unknown') return [named, other].filter(Boolean).join(', or ');
  if (!other) return `${named} (off duty)`;
  return other + (prescriber.name && `. ${prescriber.name}, who prescribed it, is off duty`);
}
