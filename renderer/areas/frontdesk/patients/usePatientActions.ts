import { useState } from 'react';
import type { DirectoryRow } from '#areas/patients/services/directoryRow';
import type { StaffDecision } from '#areas/patients/shared/care-team/AssignStaffModal';
import { apiErrorMessage } from '#core/kit/errors';
import { tellOutcome } from '#ui/data/tellDone';
import { Toast } from '#ui/feedback/Toast';
import { patientName } from '#ui/people/patientFacts';
import { assignToPatient } from './assignToPatient';
import { removePatient } from './removePatient';
import type { PatientDirectory } from './usePatientDirectory';

export type PatientDialog =
  | { name: 'assign' | 'schedule' | 'remove' | 'view'; row: DirectoryRow }
  | { name: 'admit'; row: DirectoryRow; mode?: 'ed-to-ipd' | 'opd-to-ipd' }
  | { name: 'add' | 'emergency' };

/** The dialog that is open, and what becomes of it. */
export function usePatientActions(state: Pick<PatientDirectory, 'reloadLists'>) {
  const [dialog, open] = useState<PatientDialog>();
  const [pageError, setPageError] = useState('');
  const close = () => open(undefined);

  const remove = async (row: DirectoryRow, reason?: string) => {
    setPageError('');
    try {
      await tellOutcome(async () =>
        (await removePatient(row, reason)) ? `${patientName(row)} was removed from this hospital` : undefined,
      );
      void state.reloadLists();
    } catch (error) {
      const message = apiErrorMessage(error, 'Could not remove patient. Please try again.');
      Toast.error(message);
      setPageError(message);
    }
    close();
  };

  const assign = async (row: DirectoryRow, decision: StaffDecision) => {
    await tellOutcome(() => assignToPatient(row, decision));
    close();
    void state.reloadLists();
  };

  return { dialog, open, close, pageError, clearPageError: () => setPageError(''), remove, assign };
}

export type PatientActions = ReturnType<typeof usePatientActions>;
