import { Alert } from '@mantine/core';
import { useState } from 'react';
import { TriageAssessmentModal } from '#areas/emergency/shared/emergencyDialogs';
import { AddVitalsModal } from '#areas/patients/shared/vitals/AddVitalsModal';
import { asText, type Fields, firstOf } from '#core/kit/answers';
import { LoadFailed } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { Toolbar } from '#ui/page/Toolbar';
import type { ScreenProps } from '#ui/shell/screen';
import { FindAnyPatient } from '../overview/FindAnyPatient';
import { NurseKpiRow } from '../overview/NurseKpiRow';
import { NurseOverviewProvider, useNurseOverview } from '../overview/NurseOverviewProvider';
import { CountingBasisSelect, NurseScopeSwitch } from '../overview/NurseScopeSwitch';
import { NursePatientTable } from '../patient/NursePatientTable';
import { patientListNotice } from '../services/patientPages';

/** Everybody whom a nurse's scope shows, and the way to all others. */
export const NursePatientsPage = (props: ScreenProps) => (
  <NurseOverviewProvider user={props.user} screen="patients">
    <PageHeader title="Patients">
      <CountingBasisSelect />
    </PageHeader>
    <FindAnyPatient
      onOpenPatient={({ patientId, firstName, lastName, mrn, wardName, bedNumber }) =>
        props.onNavigate('patientDetails', {
          ...{ _id: patientId, id: patientId, firstName, lastName, mrn },
          ...{ ward: wardName, bedNumber },
        })
      }
    />
    <NurseKpiRow />
    <PatientsInView {...props} />
  </NurseOverviewProvider>
);

interface Open {
  dialog: 'vitals' | 'triage';
  patient: Fields;
}

function PatientsInView({ onNavigate }: ScreenProps) {
  const overview = useNurseOverview();
  const [open, setOpen] = useState<Open>();
  if (!overview) return null;
  const { rows, error, type, refresh } = overview;
  const notice = rows && patientListNotice({ ...overview, list: rows });
  const close = () => setOpen(undefined);
  return (
    <PageCard flush>
      <Toolbar>
        <NurseScopeSwitch />
      </Toolbar>
      {notice && (
        <Alert role="status" color="warning" m="md">
          {notice}
        </Alert>
      )}
      {!rows &&
        (error ? (
          <LoadFailed error={error} what="Could not load your patients." onRetry={refresh} />
        ) : (
          <SkeletonRows />
        ))}
      {rows && (
        <NursePatientTable
          rows={rows}
          type={type}
          onView={patient => onNavigate('patientDetails', patient)}
          onTriage={patient => setOpen({ dialog: 'triage', patient })}
          onQuickVitals={patient => setOpen({ dialog: 'vitals', patient })}
        />
      )}
      {open?.dialog === 'vitals' && (
        <AddVitalsModal patient={open.patient} onClose={close} onSaved={() => void refresh()} />
      )}
      {open?.dialog === 'triage' && (
        <TriageAssessmentModal
          patient={open.patient}
          emergencyVisitId={asText(firstOf(open.patient.emergencyVisitId, open.patient.encounterId))}
          onClose={close}
          onSuccess={() => void refresh()}
        />
      )}
    </PageCard>
  );
}
