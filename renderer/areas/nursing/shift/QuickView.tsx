/*
 * Shows one patient in a dialog over the list: who it is, allergies, the latest readings, a few
 * facts and the tasks still open. Most of it comes from the row that was clicked; allergies have a
 * hook of their own, and readings are asked for only if the row has none. Recording vitals and
 * opening the patient are left to the caller through callbacks. A diagnosis that consists of "--"
 * alone is shown as empty, while the same signs within a longer text stay.
 */
import { Button } from '@mantine/core';
import { patientVitals } from '#areas/patients/services/patientVitals';
import { usePatientAllergies } from '#areas/patients/services/usePatientAllergies';
import { ConditionTag } from '#areas/patients/shared/ConditionTag';
import { VitalsTileGrid } from '#areas/patients/shared/vitals/VitalsChips';
import { vitalsSnapshotOf } from '#areas/patients/shared/vitals/vitalSeverity';
import type { ClinicalTask } from '#areas/tasks/services/clinicalTask';
import { TaskListRow } from '#areas/tasks/shared/TaskListRow';
import { asText, idOf } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { FactList } from '#ui/page/FactList';
import { BelowHead } from '#ui/people/BelowHead';
import { PatientBar } from '#ui/people/PatientBar';
import { bedInWords } from '../services/activeShift';
import type { NurseRow } from './worklistRow';
import { vitalsOfRow } from './worklistVitals';

interface QuickViewProps {
  row: NurseRow;
  tasks: readonly ClinicalTask[];
  onClose: () => void;
  onOpen: () => void;
  onVitals: () => void;
}

/** A patient at a glance, without leaving the list. */
export function QuickView({ row, tasks, onClose, onOpen, onVitals }: QuickViewProps) {
  // Later parts win: the bed's patient over the row's source, and id, name and number of the row
  // over both. The head of the dialog thus names the same person as the row behind it.
  const patient = { ...row.source, ...row.shiftBed?.patient, _id: row._id, name: row.name, mrn: row.mrn };
  const allergies = usePatientAllergies(patient);
  // null stands for no readings in the row, and it alone sets off the request below.
  const listed = vitalsOfRow(row);
  // Lists tell only what was measured in the present stay.
  const earlier = useLoaded({
    choice: [row._id],
    when: listed === null,
    changes: ['patient-vitals'],
    // The signal is handed on so that the request can be given up when its answer is no longer
    // wanted.
    load: signal => patientVitals.getLatestVitalsSnapshot(row._id, signal),
  });
  // The row's own readings come first. Otherwise this shows what was loaded, which may be from
  // before the present stay.
  const vitals = listed ?? vitalsSnapshotOf(earlier.data);
  // Decides what "Last measured" says: the time if there is one, "Could not be loaded" if the
  // request failed, and otherwise nothing. A failure is thus not taken for a patient who was never
  // measured.
  const measured = asText(vitals?.recordedAt);
  const { dateOfBirth, age, pregnancy, startedAt: stayBegan } = row;
  // The beginning of the stay goes along with the readings because loaded ones can be older than
  // it.
  const owner = { dateOfBirth, age, pregnancy, stayBegan };
  return (
    <Dialog
      title="Quick view"
      sub={[row.ward, row.shiftBed ? bedInWords(row.shiftBed) : row.bedNumber && `Bed ${row.bedNumber}`]
        .filter(Boolean)
        .join(' · ')}
      size={640}
      onClose={onClose}
      foot={
        <BelowHead patientId={row._id}>
          {!row.isDeceased && (
            <Button variant="default" onClick={onVitals}>
              Record vitals
            </Button>
          )}
          <Button onClick={onOpen}>Open patient</Button>
        </BelowHead>
      }
    >
      <PatientBar patient={patient} {...allergies} />
      <VitalsTileGrid snapshot={vitals} owner={owner} missing="--" />
      <div className="ns-facts">
        <FactList
          facts={[
            [
              'Last measured',
              measured ? formatDateTime(measured) : earlier.error ? 'Could not be loaded' : '',
            ],
            ['Diagnosis', row.diagnosis.replace(/^--$/, '')],
            ['Doctor', row.doctorName],
            ['Condition', <ConditionTag key="condition" of={row} />],
            ['Notes for the ward', asText(row.shiftBed?.patient?.patientNotes), true],
            ['Waits for', row.pendingItems.join(', ') || (row.hasPendingLabs && 'Laboratory results')],
          ]}
        />
      </div>
      {tasks.length > 0 && (
        <ul>
          {tasks.map(task => (
            <TaskListRow key={idOf(task)} task={task} hidePatient />
          ))}
        </ul>
      )}
    </Dialog>
  );
}
