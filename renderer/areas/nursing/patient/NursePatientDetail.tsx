/*
 * Draws the whole chart of one patient for a nurse and puts her own steps on it. It starts from
 * the little that the opening list knew and replaces that with the full record once loaded, while
 * the patient id stays the same throughout. The actions allowed to her decide which buttons appear
 * and whether she can enter measurements. Buttons either open one of three dialogs, held in a
 * single piece of state, or lead to the medicines page. Sections for vital signs, handovers and
 * prescriptions are handed to the shared chart to be drawn inside it.
 */
import { Button } from '@mantine/core';
import { IconArrowsExchange, IconFlag, IconNote, IconPill } from '@tabler/icons-react';
import { type ReactNode, useState } from 'react';
import { patientOf, recordIdOf } from '#areas/patients/services/patient';
import { usePatientRecord } from '#areas/patients/services/usePatientRecord';
import { type ChartPatient, DoctorPatientChart } from '#areas/patients/shared/PatientChart';
import { usePatientAllergies } from '#areas/patients/shared/usePatientAllergies';
import { asText, type Fields } from '#core/kit/answers';
import { useLoaded } from '#ui/data/useLoaded';
import { Toast } from '#ui/feedback/Toast';
import { PatientLine } from '#ui/people/PatientBar';
import { patientName, patientNumber } from '#ui/people/patientFacts';
import { AdminDashboardShell } from '#ui/shell/AdminDashboardShell';
import type { ScreenProps } from '#ui/shell/screen';
import type { ViewName } from '#ui/shell/views';
import { nurseActionsService } from '../services/nurseActionsService';
import {
  ALWAYS_ON_CHART_ACTION,
  normalizeNurseChartActions,
  USUAL_CHART_ACTIONS,
} from '../services/nurseChartActions';
import { FlagForDoctorDialog } from '../shared/FlagForDoctorDialog';
import type { FlagSendSummary } from '../shared/flagForDoctor';
import { HandoverNoteDialog } from './HandoverNoteDialog';
import { HandoversSection } from './HandoversSection';
import { NurseNoteDialog } from './NurseNoteDialog';
import { PrescriptionsSection } from './PrescriptionsSection';
import { VitalsSection } from './VitalsSection';
import './patient-detail.css';

export interface NursePatientDetailProps extends ScreenProps {
  /** As much of the record as the list has that it was opened from. */
  patient: Fields;
  backPage: ViewName;
}

/**
 * One value for all the dialogs, so two of them cannot be open at once.
 */
type Opened = 'flag' | 'note' | 'handover';

/**
 * Success and partial success are told by a toast, a partial one as a warning; other levels raise
 * none here.
 */
const tellFlag = ({ level, message }: FlagSendSummary) => {
  if (level === 'success') Toast.success(message);
  else if (level === 'partial') Toast.warning(message);
};

/** One patient as the nurse sees them: the whole chart, and what she does for them. */
export function NursePatientDetail({
  patient,
  backPage,
  user,
  onNavigate,
  onLogout,
}: NursePatientDetailProps) {
  // Undefined means that no dialog is open.
  const [opened, setOpened] = useState<Opened>();
  const mine = useLoaded({
    remember: 'nursing.chartActions',
    choice: [user.id],
    // Her actions are loaded by user, not by patient, so they do not depend on whose chart is
    // open.
    load: signal => nurseActionsService.mine({}, signal),
  });
  // Where they cannot be read she works on with the usual ones; the server has the last word in any case.
  const actions = mine.data ? normalizeNurseChartActions(mine.data.actions) : USUAL_CHART_ACTIONS;
  // Taken from the row she came with, so the sections and dialogs have their id before the full
  // record has arrived.
  const patientId = recordIdOf(patient);
  const record = usePatientRecord(patientId);
  // An alert or a task knows little more than whom it is about: no name for the doctor, no age for the limits.
  const known = { ...(record.data ?? patientOf(patient)), _id: patientId };
  // Works from the start with the name in the list and changes to that of the record once it is
  // there. The number, the allergies and the patient line follow `known` in the same way.
  const name = patientName(known);
  const { allergies } = usePatientAllergies(known);
  const whom = <PatientLine patient={known} allergies={allergies} />;
  // Gives false for an action that she does not have, and React draws nothing for it. The flag
  // button passes this test as well, so it stays only as long as both the usual and the normalized
  // actions contain ALWAYS_ON_CHART_ACTION.
  const button = (action: string, label: string, icon: ReactNode, onClick: () => void) =>
    actions.includes(action) && (
      <Button key={action} variant="default" leftSection={icon} onClick={onClick}>
        {label}
      </Button>
    );
  const close = () => setOpened(undefined);
  // The chart gets the row as it was opened, with the id under _id, while the nurse's own sections
  // and dialogs use the loaded facts. Escalating from within the chart opens the same dialog as
  // the flag button, but without asking for the action. Medicines is the one button that leaves
  // the page, taking the patient id along. The type of encounter for the flag comes from the
  // opening row, and is null if that has none.
  return (
    <AdminDashboardShell
      user={user}
      onNavigate={onNavigate}
      onLogout={onLogout}
      activePage="patients"
      breadcrumbItems={['Patients', name]}
    >
      <DoctorPatientChart
        patient={{ ...patient, _id: patientId } as ChartPatient}
        onBack={() => onNavigate(backPage)}
        canPublish={false}
        canMeasure={actions.includes('record_vitals')}
        more={[
          {
            id: 'vitals',
            label: 'Vital signs',
            // Gets `known` rather than the opening row, because the limits for the readings need
            // an age that the row may lack. The chart supplies onAdd, which the section passes on
            // as its way to add a reading.
            draw: onAdd => <VitalsSection patientId={patientId} patient={known} onAdd={onAdd} />,
          },
          {
            id: 'handovers',
            label: 'Handovers',
            // Needs only the id, since the section loads its own rows.
            draw: () => <HandoversSection patientId={patientId} />,
          },
        ]}
        own={{ medicines: <PrescriptionsSection patientId={patientId} /> }}
        // Whoever finds a patient worse tells a doctor, not only the record.
        onEscalate={() => setOpened('flag')}
        actions={
          <>
            {button(ALWAYS_ON_CHART_ACTION, 'Flag for Doctor', <IconFlag size={16} />, () =>
              setOpened('flag'),
            )}
            {button('give_medicines', 'Medicines', <IconPill size={16} />, () =>
              onNavigate('medications', { patientId }),
            )}
            {button('write_note', 'Write note', <IconNote size={16} />, () => setOpened('note'))}
            {button('hand_over', 'Hand over', <IconArrowsExchange size={16} />, () => setOpened('handover'))}
          </>
        }
      />
      {opened === 'flag' && (
        <FlagForDoctorDialog
          patientId={patientId}
          patientName={name}
          patientMrn={patientNumber(known)}
          encounterType={asText(patient.type) || null}
          onClose={close}
          onSent={tellFlag}
        />
      )}
      {opened === 'note' && <NurseNoteDialog patientId={patientId} whom={whom} onClose={close} />}
      {opened === 'handover' && (
        <HandoverNoteDialog patientId={patientId} whom={whom} user={user} onClose={close} />
      )}
    </AdminDashboardShell>
  );
}
