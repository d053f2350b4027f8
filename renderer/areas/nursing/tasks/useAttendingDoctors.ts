/*
 * Finds a doctor to name for each patient in a task list by reading the patients' care teams side
 * by side.
 */
import { careTeamService } from '#areas/patients/services/careTeamService';
import { type ClinicalTask, patientIdOf } from '#areas/tasks/services/clinicalTask';
import { useLoaded } from '#ui/data/useLoaded';

async function attendingDoctor(patientId: string, signal: AbortSignal): Promise<string> {
  const { active } = await careTeamService.getCareTeam(patientId, {}, signal);
  // Takes the first active member whose role is given and is not "nurse"; without one the name is
  // empty, but the patient stays in the result.
  return active.find(({ role }) => role && role !== 'nurse')?.name ?? '';
}

/** Whom to call about each patient; whoever's team cannot be read is left out. */
export function useAttendingDoctors(tasks: readonly ClinicalTask[]): Readonly<Record<string, string>> {
  // Unique and sorted ids keep the choice the same when tasks are merely reordered.
  const ids = [...new Set(tasks.map(patientIdOf).filter(Boolean))].sort();
  const doctors = useLoaded({
    remember: 'nursing.attendingDoctors',
    choice: [ids],
    when: ids.length > 0,
    load: async signal => {
      // One failed team must not cost the others their names, so each read is settled by itself.
      const read = await Promise.allSettled(
        ids.map(async id => [id, await attendingDoctor(id, signal)] as const),
      );
      return Object.fromEntries(read.flatMap(each => (each.status === 'fulfilled' ? [each.value] : [])));
    },
  });
  return doctors.data ?? {};
}
