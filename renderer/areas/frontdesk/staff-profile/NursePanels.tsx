/*
 * Draws two cards for a nurse's profile: the patients assigned to the account and the beds of the
 * department's wards. Each card has its own load, so one can fail or still be waiting while the
 * other is filled. An empty userId or departmentId holds back the load that depends on it, and
 * that card shows its waiting text instead. Beds take two steps, first the wards and then the
 * tiles of those that match, while a click on a patient hands that record back to the caller.
 */
import { UnstyledButton } from '@mantine/core';
import { type Bed, bedManagementService } from '#areas/inpatient/services/bedManagementService';
import { bedToneOf } from '#areas/inpatient/shared/bedFacts';
import { bedStatusLabel, bedTone } from '#areas/inpatient/vocabulary';
import { careTeamService } from '#areas/patients/services/careTeamService';
import { asText, type Fields, idOf } from '#core/kit/answers';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { EmptyState } from '#ui/feedback/EmptyState';
import { PageCard } from '#ui/page/PageCard';
import { PatientCell } from '#ui/people/PatientCell';

interface NursePanelsProps {
  /** The nurse's account, which assignments name. */
  userId: string;
  /**
   * May be empty for somebody without a department; the bed card then says so and no ward is read.
   */
  departmentId: string;
  onOpenPatient: (patient: Fields) => void;
}

/**
 * The same signal goes into both rounds of reading, so one abort covers the ward list and the bed
 * reads that follow it.
 */
async function bedsOfDepartment(departmentId: string, signal: AbortSignal): Promise<Bed[]> {
  const all = await bedManagementService.getWards({}, signal);
  // The wards are asked for without a filter and narrowed here. A ward without a department
  // becomes text that does not equal the given id, so it drops out.
  const wards = all.filter(ward => asText(ward.departmentId) === departmentId);
  const read = wards.map(({ id }) => bedManagementService.getBedTiles(id, {}, signal));
  // Promise.all keeps the order of the wards, so two wards with 2 and 3 beds give one list of 5,
  // the first ward's beds in front. If one read fails the whole load fails, so a partial list is
  // not mistaken for the full one. No matching ward gives an empty list.
  return (await Promise.all(read)).flat();
}

/** Whom a nurse looks after, and the beds of their ward. */
export function NursePanels({ userId, departmentId, onOpenPatient }: NursePanelsProps) {
  const patients = useLoaded({
    choice: [userId],
    when: userId !== '',
    // The service answers with an object around the list. Taking out the list here lets the card
    // count the rows and recognise an empty answer.
    load: async signal =>
      (await careTeamService.getMyCareAssignedPatients(userId, { roles: ['nurse'] }, signal)).patients,
    changes: ['care-assignments', 'patients'],
  });
  const beds = useLoaded({
    choice: [departmentId],
    when: departmentId !== '',
    load: signal => bedsOfDepartment(departmentId, signal),
    changes: ['beds', 'admissions'],
  });
  return (
    <div className="sp-panels">
      <PageCard title="Assigned Patients" count={patients.data?.length} flush>
        <Loaded
          from={patients}
          failed="The assigned patients could not be loaded."
          empty={<EmptyState type="patients" size="small" title="No patients assigned" />}
          waiting={<EmptyState type="patients" size="small" title="This person has no account yet" />}
        >
          {rows =>
            rows.map(patient => (
              <UnstyledButton
                key={idOf(patient)}
                className="sp-patient"
                onClick={() => onOpenPatient(patient)}
              >
                <PatientCell patient={patient} />
              </UnstyledButton>
            ))
          }
        </Loaded>
      </PageCard>
      <PageCard title="Ward Beds" count={beds.data?.length} flush>
        <Loaded
          from={beds}
          failed="The beds could not be loaded."
          empty={<EmptyState size="small" title="This department has no beds" />}
          waiting={<EmptyState size="small" title="No department yet" />}
        >
          {rows => (
            <ul className="sp-beds">
              {rows.map(bed => (
                <li key={idOf(bed)}>
                  <span>
                    <b>{bed.bedNumber}</b>
                    <small>{bed.patientName || '—'}</small>
                  </span>
                  <Tag color={bedTone.color(bedToneOf(bed))}>{bedStatusLabel(bed.status)}</Tag>
                </li>
              ))}
            </ul>
          )}
        </Loaded>
      </PageCard>
    </div>
  );
}
