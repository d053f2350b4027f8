import { useMemo } from 'react';
import { departmentsOf, departmentsService } from '#areas/departments/services/departmentsService';
import { doctorDashboardService } from '#areas/doctor/services/doctorDashboardService';
import { doctorsService } from '#areas/doctor/services/doctorsService';
import type { Appointment } from '#areas/frontdesk/services/appointment';
import { appointmentsService } from '#areas/frontdesk/services/appointmentsService';
import { medicationOrdersService } from '#areas/pharmacy/services/medicationOrdersService';
import { referralsService } from '#areas/referrals/services/referralsService';
import { type Fields, isRecord, listOf, recordOf } from '#core/kit/answers';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { idsOf, serverIdOf } from '../services/patientReads';
import { patientService } from '../services/patientService';
import {
  isRecordId,
  medicationsFrom,
  namesOf,
  notesFrom,
  prescribersOf,
  referralsFrom,
  referralTargetOf,
  scheduleFrom,
} from './visitHistoryRules';
import { vitalsText } from './vitalsTexts';

/** Only the server has appointments: of a patient who waits to be sent it has none. */
async function appointmentsOf(patientId: string, signal: AbortSignal): Promise<Appointment[]> {
  const serverId = await serverIdOf(patientId);
  if (!serverId) return [];
  return appointmentsService.getByPatient(serverId, signal);
}

async function doctorNames(ids: readonly string[], signal: AbortSignal): Promise<Record<string, string>> {
  const answers = await Promise.allSettled(ids.map(id => doctorsService.getById(id, signal)));
  const names = answers.map((each, at) => [ids[at]!, each.status === 'fulfilled' && each.value.name]);
  return Object.fromEntries(names.filter(([, name]) => name));
}

async function departmentNames(facilityIds: readonly string[], signal: AbortSignal) {
  const lists = await Promise.allSettled(
    facilityIds.map(facilityId =>
      departmentsService.getAll({ facilityId, limit: 100, _noMerge: true }, signal),
    ),
  );
  const rows = lists.flatMap(each => (each.status === 'fulfilled' ? departmentsOf(each.value) : []));
  return namesOf(rows, 'name', 'departmentName');
}

const usePiece = <T>(
  patientId: string,
  load: (signal: AbortSignal) => Promise<T>,
  changes: readonly string[] = [],
): LoadedState<T> => useLoaded({ choice: [patientId], when: patientId !== '', load, changes });

/**
 * Everything that tells the story of a patient's care here. Each piece loads by itself: one that fails says
 * so and holds back no other.
 */
export function usePatientVisitHistory(patientId: string, clinical?: Fields) {
  const timeline = usePiece(
    patientId,
    async signal => listOf(await patientService.getMedicalTimeline(patientId, signal), 'timeline', 'events'),
    ['encounters', 'visits'],
  );
  const medications = usePiece(
    patientId,
    async signal =>
      medicationsFrom(
        await medicationOrdersService.getByPatient(patientId, undefined, signal),
        await idsOf(patientId),
      ),
    ['medications', 'medication-orders'],
  );
  const medicalNotes = usePiece(patientId, signal => patientService.getMedicalNotes(patientId, signal), [
    'patient-notes',
  ]);
  const patientNotes = usePiece(patientId, signal => patientService.getPatientNotes(patientId, signal), [
    'patient-notes',
  ]);
  const labResults = usePiece(patientId, signal => patientService.getMedicalLabResults(patientId, signal), [
    'lab-results',
  ]);
  const referrals = usePiece(
    patientId,
    async signal =>
      referralsFrom(
        await referralsService.getPatientReferrals(patientId, { limit: 50 }, signal),
        await idsOf(patientId),
      ),
    ['referrals'],
  );
  const schedule = usePiece(
    patientId,
    async signal => scheduleFrom(await appointmentsOf(patientId, signal), await idsOf(patientId)),
    ['appointments'],
  );
  const summary = usePiece(
    patientId,
    async signal => recordOf(await doctorDashboardService.getPatientSummary(patientId, signal)) ?? {},
  );
  const latest = usePiece(
    patientId,
    async signal => recordOf(await patientService.getLatestVitals(patientId, signal)) ?? {},
    ['patient-vitals'],
  );
  const snapshot = usePiece(
    patientId,
    async signal => recordOf(await patientService.getLatestVitalsSnapshot(patientId, signal)) ?? {},
    ['patient-vitals'],
  );
  const vitals = usePiece(patientId, signal => patientService.getVitalsHistory(patientId, signal), [
    'patient-vitals',
  ]);

  const prescribers = useMemo(() => prescribersOf(medications.data ?? []), [medications.data]);
  const prescriberNames = useLoaded({
    choice: [patientId, prescribers],
    when: prescribers.length > 0,
    load: signal => doctorNames(prescribers, signal),
  });
  const targets = useMemo(
    () => [...new Set((referrals.data ?? []).map(referralTargetOf).filter(isRecordId))].sort(),
    [referrals.data],
  );
  const hasReferrals = (referrals.data?.length ?? 0) > 0;
  const facilityNames = useLoaded({
    choice: [patientId],
    when: hasReferrals,
    load: async signal =>
      namesOf(
        listOf(await referralsService.getLookupFacilities(undefined, {}, signal), 'facilities'),
        'name',
      ),
  });
  const departments = useLoaded({
    choice: [patientId, targets],
    when: targets.length > 0,
    load: signal => departmentNames(targets, signal),
  });

  const notes = useMemo(
    () => notesFrom([medicalNotes.data, patientNotes.data].filter(answer => answer !== undefined)),
    [medicalNotes.data, patientNotes.data],
  );
  const vitalsNow = useMemo(() => {
    const inner = latest.data?.clinicalSummary;
    const told = isRecord(inner) && isRecord(inner.latestVitals) ? inner.latestVitals : latest.data;
    return { ...told, ...snapshot.data };
  }, [latest.data, snapshot.data]);
  const summaryRecord =
    summary.data && isRecord(summary.data.clinicalSummary)
      ? { ...summary.data, ...summary.data.clinicalSummary }
      : summary.data;

  return {
    timeline,
    medications,
    medicalNotes,
    patientNotes,
    notes,
    labResults,
    referrals,
    schedule,
    summary,
    summaryRecord,
    latest,
    snapshot,
    vitals,
    vitalsNow,
    vitalsLine: vitalsText({ latest: vitalsNow, summary: summaryRecord, clinical }),
    names: {
      prescribers: prescriberNames.data ?? {},
      facilities: facilityNames.data ?? {},
      departments: departments.data ?? {},
    },
  };
}

export type PatientVisitHistoryData = ReturnType<typeof usePatientVisitHistory>;
