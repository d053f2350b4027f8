import { Alert, Button, Select, Textarea } from '@mantine/core';
import { useState } from 'react';
import type { DischargeForm } from '#areas/doctor/shared/emergencyRules';
import { DEFAULT_DISCHARGE_OUTCOME, DISCHARGE_OUTCOMES } from '#areas/inpatient/vocabulary';
import { isOfflineError } from '#core/http/ApiError';
import { isRecord } from '#core/kit/answers';
import { ActionError } from '#ui/data/ActionError';
import { LoadFailed } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { Toast } from '#ui/feedback/Toast';
import type { EncounterContext } from '../encounterId';
import { checkDischarge, type DischargeCheck, dischargePatient } from './dischargePatient';

interface DischargeDialogProps {
  context: EncounterContext;
  patientName: string;
  onClose: () => void;
  /** With the admission that ended, if it was one. */
  onDischarged: (admissionId?: string) => void;
}

const EMPTY: DischargeForm = {
  dischargeSummary: '',
  dischargeType: DEFAULT_DISCHARGE_OUTCOME,
  followUpInstructions: '',
};

/** Ends the stay of a patient, once it is certain that there is one. */
export function DischargeDialog({ context, patientName, onClose, onDischarged }: DischargeDialogProps) {
  const [form, setForm] = useState(EMPTY);
  const check = useLoaded({
    choice: [context.patientId],
    load: () => checkDischarge(context),
  });
  // Without the server an inpatient's discharge waits in the queue, and the server finds the admission.
  const isInpatient = context.encounter.type === 'IPD';
  const offline: DischargeCheck | undefined = isInpatient && isOfflineError(check.error) ? {} : undefined;
  const found = check.data ?? offline;
  const isReady = found !== undefined && !found.unavailable;
  const discharge = useAction(
    async () => {
      const answer = await dischargePatient(form, found ?? {}, context);
      if (isRecord(answer) && answer._offlineQueued)
        Toast.warning('The discharge waits on this device until the server is back.');
      else Toast.success(`${patientName} was discharged`);
    },
    { onDone: () => onDischarged(found?.admissionId) },
  );
  const text = (name: 'dischargeSummary' | 'followUpInstructions', label: string) => (
    <Textarea
      label={label}
      autosize
      minRows={3}
      mt="sm"
      value={form[name]}
      onChange={event => setForm({ ...form, [name]: event.currentTarget.value })}
    />
  );
  return (
    <Dialog
      title="Discharge patient"
      sub={patientName}
      onClose={onClose}
      busy={discharge.busy}
      unsaved={form !== EMPTY}
      onSubmit={() => isReady && discharge.run()}
      foot={
        <>
          <Button variant="default" onClick={onClose} disabled={discharge.busy}>
            {isReady ? 'Cancel' : 'Close'}
          </Button>
          {isReady && (
            <Button type="submit" loading={discharge.busy}>
              Discharge
            </Button>
          )}
        </>
      }
    >
      {check.loading && <SkeletonRows rows={3} />}
      {!found && Boolean(check.error) && !check.loading && (
        <LoadFailed
          what="Whether the patient is admitted could not be checked."
          error={check.error}
          onRetry={check.reload}
          busy={check.refreshing}
        />
      )}
      {found?.unavailable && <Alert color="info">{found.unavailable}</Alert>}
      {isReady && (
        <>
          <ActionError of={discharge} />
          <Select
            label="Outcome"
            data={DISCHARGE_OUTCOMES}
            value={form.dischargeType}
            allowDeselect={false}
            onChange={value => setForm({ ...form, dischargeType: value ?? DEFAULT_DISCHARGE_OUTCOME })}
          />
          {text('dischargeSummary', 'Discharge summary')}
          {text('followUpInstructions', 'Follow-up instructions')}
        </>
      )}
    </Dialog>
  );
}
