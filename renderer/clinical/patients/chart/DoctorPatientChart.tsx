import { Button, Tabs } from '@mantine/core';
import { IconMessageQuestion, IconPlus } from '@tabler/icons-react';
import { type ReactNode, useState } from 'react';
import { firstOf } from '#core/kit/answers';
import { getCurrentUser } from '#core/session/sessionStore';
import { Toast } from '#ui/feedback/Toast';
import { PageCard } from '#ui/page/PageCard';
import { patientNumber } from '#ui/people/patientFacts';
import { ImagingSection, ReferralsSection } from '../profile/sections/RequestSections';
import { TreatmentLog } from '../profile/sections/TreatmentLog';
import { LabOrdersList } from '../shared/orders/LabOrdersList';
import type { VitalCard } from '../shared/trends/vitalChart';
import { AddVitalsModal, type RecordedVital } from '../shared/vitals/AddVitalsModal';
import { BloodTab } from './care/BloodTab';
import { TasksTab } from './care/TasksTab';
import type { ChartPatient } from './chartTypes';
import { PatientAdmissionsTab } from './episodes/PatientAdmissionsTab';
import { PatientSurgeriesTab } from './episodes/PatientSurgeriesTab';
import { AlertChips } from './header/AlertChips';
import { ChartHeader } from './header/ChartHeader';
import { type ConditionChange, ConditionPicker } from './header/ConditionPicker';
import { ImmunisationsTab } from './immunisations/ImmunisationsTab';
import { DepartmentConsultationRequestModal } from './laterViews';
import { NotesTab } from './notes/NotesTab';
import { MedicinesTab } from './orders/MedicinesTab';
import { OrdersTab } from './orders/OrdersTab';
import { ChartOverview } from './overview/ChartOverview';
import { usePatientChart } from './usePatientChart';
import { VisitsTab } from './visits/VisitsTab';
import '../profile/profile.css';
import './chart.css';

export interface DoctorPatientChartProps {
  /** The row that was opened. */
  patient: ChartPatient;
  onBack?: () => void;
  /** Nothing may be recorded or changed. */
  readOnly?: boolean;
  /** Whether operative reports and discharge summaries may be published. */
  canPublish?: boolean;
  /** The dashboard's own actions, before the chart's. */
  actions?: ReactNode;
  onConditionChange?: (change: ConditionChange) => void;
  /** The patient was put on the warning or critical list: others must hear of it. */
  onEscalate?: (change: ConditionChange) => void;
}

/** One patient as the doctor sees them: what must not be overlooked, the vitals, and every section. */
export const DoctorPatientChart = (props: DoctorPatientChartProps) => (
  // Another patient starts with nothing of the last one: no data, no dialog, no answer under way.
  <Chart key={props.patient._id || props.patient.id} {...props} />
);

type Section = readonly [id: string, label: string, draw: () => ReactNode];

function Chart(props: DoctorPatientChartProps) {
  const { patient, readOnly = false, canPublish = true } = props;
  const chart = usePatientChart(patient);
  const { patientId, name } = chart;
  const user = getCurrentUser();
  const [tab, setTab] = useState('overview');
  const [measured, setMeasured] = useState<VitalCard['tab']>();
  const [isAsking, setIsAsking] = useState(false);

  const onVital = (reading?: RecordedVital) => {
    chart.addReading(reading);
    void chart.latest.reload();
    void chart.history.reload();
    Toast.success('Vitals recorded successfully', 3_000);
  };
  const who = { patientId, patientName: name };
  const groups: readonly (readonly Section[])[] = [
    [
      [
        'overview',
        'Overview',
        () => <ChartOverview chart={chart} onAddVitals={readOnly ? undefined : setMeasured} />,
      ],
      ['visits', 'Visits', () => <VisitsTab chart={chart} />],
      ['notes', 'Notes', () => <NotesTab chart={chart} readOnly={readOnly} />],
      ['treatments', 'Treatment log', () => user && <TreatmentLog patientId={patientId} user={user} />],
    ],
    [
      ['orders', 'All orders', () => <OrdersTab chart={chart} />],
      [
        'labs',
        'Laboratory',
        () => (
          <PageCard title="Laboratory orders" flush>
            <LabOrdersList {...who} patientNumber={patientNumber(patient)} />
          </PageCard>
        ),
      ],
      ['imaging', 'Imaging', () => <ImagingSection {...who} />],
      ['medicines', 'Medicines', () => <MedicinesTab chart={chart} />],
      ['blood', 'Blood', () => <BloodTab {...who} readOnly={readOnly} />],
    ],
    [
      ['tasks', 'Care tasks', () => <TasksTab patientId={patientId} />],
      ['consultations', 'Referrals and consultations', () => <ReferralsSection {...who} />],
      ['immunisations', 'Immunisations', () => <ImmunisationsTab chart={chart} readOnly={readOnly} />],
      ['surgeries', 'Surgeries', () => <PatientSurgeriesTab patientId={patientId} canPublish={canPublish} />],
      [
        'admissions',
        'Admissions',
        () => <PatientAdmissionsTab patientId={patientId} canPublish={canPublish} />,
      ],
    ],
  ];
  const sections = groups.flat();

  return (
    <>
      <ChartHeader patient={patient} name={name} onBack={props.onBack}>
        {props.actions}
        <ConditionPicker
          patientId={patientId}
          condition={firstOf(chart.summary.data?.condition, patient.condition)}
          readOnly={readOnly}
          onChange={props.onConditionChange}
          onEscalate={props.onEscalate}
        />
        {!readOnly && patientId && (
          <>
            <Button
              variant="default"
              leftSection={<IconMessageQuestion size={16} />}
              onClick={() => setIsAsking(true)}
            >
              Request consultation
            </Button>
            <Button leftSection={<IconPlus size={16} />} onClick={() => setMeasured('bp')}>
              Record vitals
            </Button>
          </>
        )}
      </ChartHeader>
      <AlertChips chart={chart} />
      <Tabs
        className="pd-body"
        classNames={{ list: 'pd-nav', tab: 'pd-tab', panel: 'pd-panel' }}
        orientation="vertical"
        variant="pills"
        value={tab}
        onChange={value => setTab(value ?? 'overview')}
        keepMounted={false}
      >
        <Tabs.List aria-label="Sections of the chart">
          {sections.map(section => (
            <Tabs.Tab
              key={section[0]}
              value={section[0]}
              data-first={groups.some(group => group[0] === section) || undefined}
            >
              {section[1]}
            </Tabs.Tab>
          ))}
        </Tabs.List>
        {sections.map(([id, , draw]) => (
          <Tabs.Panel key={id} value={id}>
            {tab === id && draw()}
          </Tabs.Panel>
        ))}
      </Tabs>
      {measured && (
        <AddVitalsModal
          patient={{ ...patient, _id: patientId }}
          type={measured}
          onClose={() => setMeasured(undefined)}
          onSaved={onVital}
        />
      )}
      {isAsking && (
        <DepartmentConsultationRequestModal
          patient={patient}
          onClose={() => setIsAsking(false)}
          onSuccess={() => {
            setIsAsking(false);
            setTab('consultations');
          }}
        />
      )}
    </>
  );
}
