import { Alert } from '@mantine/core';
import { useMemo, useState } from 'react';
import { TriageAssessmentModal } from '#areas/emergency/shared/emergencyDialogs';
import { AddVitalsModal } from '#areas/patients/shared/vitals/AddVitalsModal';
import { hasWards } from '#core/access/features';
import type { Fields } from '#core/kit/answers';
import { ActionError } from '#ui/data/ActionError';
import { LoadFailed } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { useAction } from '#ui/data/useAction';
import { EmptyState } from '#ui/feedback/EmptyState';
import { SaveFileButton } from '#ui/files/SaveFileButton';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { Toolbar } from '#ui/page/Toolbar';
import type { ScreenProps } from '#ui/shell/screen';
import { FindAnyPatient } from '../overview/FindAnyPatient';
import { EncounterTypeTabs, NurseKpiRow } from '../overview/NurseKpiRow';
import { NurseOverviewProvider, useNurseOverview } from '../overview/NurseOverviewProvider';
import { CountingBasisSelect, NurseScopeSwitch } from '../overview/NurseScopeSwitch';
import { exportPatientTableCsv, NursePatientTable } from '../patient/NursePatientTable';
import { toPatientTableRow } from '../patient/patientTableRow';
import { listedPatientOf } from '../services/listedPatient';
import { patientListNotice } from '../services/patientPages';
import './nurse-patients.css';

/** Everybody whom a nurse's scope shows, and the way to all others. */
export const NursePatientsPage = (props: ScreenProps) => (
  <NurseOverviewProvider user={props.user} screen="patients">
    <div className="np-top">
      <PageHeader title="Patients" />
      <FindAnyPatient
        onOpenPatient={({ patientId, firstName, lastName, name, mrn, wardName, bedNumber }) =>
          props.onNavigate('patientDetails', {
            _id: patientId,
            id: patientId,
            firstName,
            lastName,
            name,
            mrn,
            ward: wardName,
            bedNumber,
          })
        }
      />
    </div>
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
  const all = overview?.rows;
  const type = overview?.type ?? 'ALL';
  const rows = useMemo(
    () => all?.filter(row => type === 'ALL' || toPatientTableRow(row).type === type),
    [all, type],
  );
  const save = useAction(() => exportPatientTableCsv(rows ?? [], type), {
    done: false,
    failed: 'The file could not be saved.',
  });
  if (!overview) return null;
  const { error, refresh } = overview;
  const notice = all && patientListNotice({ ...overview, list: all });
  const close = () => setOpen(undefined);
  return (
    <PageCard flush>
      <Toolbar
        right={
          <>
            <CountingBasisSelect />
            <SaveFileButton of={save} disabled={!rows?.length}>
              Export
            </SaveFileButton>
          </>
        }
      >
        <NurseScopeSwitch />
        <EncounterTypeTabs />
      </Toolbar>
      <ActionError of={save} />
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
          isGrowing={overview.isGrowing}
          onView={patient => onNavigate('patientDetails', patient)}
          onTriage={patient => setOpen({ dialog: 'triage', patient })}
          onQuickVitals={patient => setOpen({ dialog: 'vitals', patient })}
          empty={
            all?.length === 0 && overview.view === 'assigned' && hasWards() ? (
              <EmptyState
                size="small"
                title="No patients here"
                description="Beds are given to nurses in “Ward Staffing”. Everybody else is found by the search above."
                action={{ label: 'Beds & Wards', onClick: () => onNavigate('beds') }}
              />
            ) : undefined
          }
        />
      )}
      {open?.dialog === 'vitals' && (
        <AddVitalsModal patient={open.patient} onClose={close} onSaved={() => void refresh()} />
      )}
      {open?.dialog === 'triage' && (
        <TriageAssessmentModal
          patient={open.patient}
          emergencyVisitId={listedPatientOf(open.patient).emergencyVisitId}
          onClose={close}
          onSuccess={() => void refresh()}
        />
      )}
    </PageCard>
  );
}
