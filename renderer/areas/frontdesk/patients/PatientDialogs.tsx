/*
 * Turns the one open dialog held by the page's actions into the matching modal. The dialog's name
 * picks the case, and the row stored with it supplies the patient. Results go back in two ways:
 * assigning and removing are handed to the actions, while the other dialogs that change something
 * do their own work and have the lists reloaded. The quick view changes nothing here and leads on
 * to the patient's details.
 */
import { EmergencyRegistrationModal } from '#areas/emergency/shared/emergencyDialogs';
import { AdmitTransferModal } from '#areas/inpatient/shared/inpatientDialogs';
import type { DirectoryRow } from '#areas/patients/services/directoryRow';
import { AssignStaffModal } from '#areas/patients/shared/care-team/AssignStaffModal';
import { AddPatientModal } from '#areas/patients/shared/patientDialogs';
import { DeleteConfirmModal } from '#ui/dialogs/DeleteConfirmModal';
import { patientName, patientNumber } from '#ui/people/patientFacts';
import type { ScreenProps } from '#ui/shell/screen';
import { PatientQuickView } from '../shared/quick-view/PatientQuickView';
import { ScheduleAppointmentModal } from '../shared/ScheduleAppointmentModal';
import type { PatientActions } from './usePatientActions';

interface PatientDialogsProps {
  actions: PatientActions;
  onReload: () => unknown;
  onNavigate: ScreenProps['onNavigate'];
}

/**
 * An empty name or number is dropped before joining, so the separator appears only between two
 * parts that are both there.
 */
const nameAndNumber = (row: DirectoryRow) =>
  [patientName(row), patientNumber(row)].filter(Boolean).join(' · ');

/** The dialog also asks who looks after the patient, and which visit ends with the admission. */
const personToAdmit = ({ visit, ...row }: DirectoryRow) => ({
  ...row,
  doctorId: row.doctorId || visit.doctorId,
  assignedDoctor: { name: row.doctorName || visit.doctor },
  emergencyVisitId: visit.emergencyVisitId || (row.type === 'ED' ? row.encounterId : ''),
});

/** Whatever the patients page opens over itself. */
export function PatientDialogs({ actions, onReload, onNavigate }: PatientDialogsProps) {
  const { dialog, close } = actions;
  if (!dialog) return null;
  // Closes first and does not wait for the reload, so the dialog is gone while the lists are still
  // loading.
  const finish = () => {
    close();
    void onReload();
  };
  switch (dialog.name) {
    // This modal and the emergency one are given a single callback, so the lists reload on each
    // close, whether or not somebody was registered.
    case 'add':
      return <AddPatientModal onClose={finish} />;
    case 'emergency':
      return <EmergencyRegistrationModal onClose={finish} />;
    // Closing and finishing are separate here: a cancelled admission reloads nothing. A row opened
    // without a mode is a transfer, hence the default. For an ED row whose visit names no
    // emergency visit, personToAdmit hands over the row's own encounterId as the visit that ends.
    case 'admit':
      return (
        <AdmitTransferModal
          patient={personToAdmit(dialog.row)}
          mode={dialog.mode ?? 'ipd-transfer'}
          onClose={close}
          onDone={() => void onReload()}
        />
      );
    // The key ties the view to one patient: a row with another _id mounts a fresh view instead of
    // reusing the state of the one before.
    case 'view':
      return (
        <PatientQuickView
          key={dialog.row._id}
          row={dialog.row}
          list="patients"
          onClose={close}
          onOpenProfile={row => onNavigate('patientDetails', row)}
        />
      );
    case 'assign':
      return (
        <AssignStaffModal
          isOpen
          patientId={dialog.row._id}
          patientName={nameAndNumber(dialog.row)}
          onConfirm={decision => actions.assign(dialog.row, decision)}
          onClose={close}
        />
      );
    // Only a booking reloads the lists; closing without one just closes.
    case 'schedule':
      return <ScheduleAppointmentModal isOpen patient={dialog.row} onBooked={finish} onClose={close} />;
    case 'remove':
      return (
        <DeleteConfirmModal
          isOpen
          itemType="Patient"
          title="Remove from this hospital"
          question={`Remove ${nameAndNumber(dialog.row)} from this hospital?`}
          message="The patient leaves the lists of this hospital. The record itself stays, and an administrator can restore it."
          confirmLabel="Yes, Remove"
          showReason
          onConfirm={reason => actions.remove(dialog.row, reason)}
          onCancel={close}
        />
      );
  }
}
