import type { ReactNode } from 'react';
import { idOf } from '#core/kit/answers';
import { getCurrentUser } from '#core/session/sessionStore';
import { PageCard } from '#ui/page/PageCard';
import { patientNumber } from '#ui/people/patientFacts';
import { SavedReports } from '#ui/print/patientPapers';
import { CareTeamPanel } from '../care-team/CareTeamPanel';
import { ClinicalPhotoGallery } from '../photos/ClinicalPhotoGallery';
import { ImmunizationForms } from '../profile/ImmunizationForms';
import { ImagingSection, ReferralsSection } from '../profile/sections/RequestSections';
import { TreatmentLog } from '../profile/sections/TreatmentLog';
import type { OpenRecord } from '../services/patientParts';
import { BodyMapsPanel } from '../shared/body-maps/BodyMapModal';
import { LabOrdersList } from '../shared/orders/LabOrdersList';
import { Observations, withAreaSections } from '../shared/patientParts';
import { encounterOfVisit, visitLink } from '../shared/presentVisit';
import type { VitalCard } from '../shared/trends/vitalChart';
import { PatientSummaryCard } from '../summary/PatientSummaryCard';
import { PatientVisitHistory } from '../timeline/PatientVisitHistory';
import { PreviousUploadsPanel } from '../uploads/PreviousUploadsPanel';
import { BloodTab } from './care/BloodTab';
import { TasksTab } from './care/TasksTab';
import { PatientAdmissionsTab } from './episodes/PatientAdmissionsTab';
import { PatientSurgeriesTab } from './episodes/PatientSurgeriesTab';
import { ImmunisationsTab } from './immunisations/ImmunisationsTab';
import { NotesTab } from './notes/NotesTab';
import { MedicinesTab } from './orders/MedicinesTab';
import { OrdersTab } from './orders/OrdersTab';
import { ChartOverview } from './overview/ChartOverview';
import type { PatientChartData } from './usePatientChart';
import { VisitsTab } from './visits/VisitsTab';

export interface ChartSection {
  id: string;
  label: string;
  /** `onAddVitals` records a reading of the present visit; none where nothing may be measured. */
  draw: (onAddVitals?: (tab: VitalCard['tab']) => void) => ReactNode;
}

interface SectionOptions {
  chart: PatientChartData;
  readOnly: boolean;
  canPublish: boolean;
  /** Left out where nothing may be measured. */
  onAddVitals?: (tab: VitalCard['tab']) => void;
  onShow: (section: string) => void;
  /** Told which sections hold something that closing the chart would lose. */
  onUnsaved: (section: 'notes' | 'body-maps') => (isUnsaved: boolean) => void;
  consultations?: ReactNode;
}

/** The chart's sections in groups: the record, what was ordered, and what is done for the patient. */
export function chartSections(options: SectionOptions): ChartSection[][] {
  const { chart, readOnly, canPublish, onAddVitals, onShow, onUnsaved, consultations } = options;
  const { patientId, patient, name, visit } = chart;
  const who = { patientId, patientName: name };
  const user = getCurrentUser();
  const own = {
    record: [
      {
        id: 'overview',
        label: 'Overview',
        draw: () => <ChartOverview chart={chart} onAddVitals={onAddVitals} onShow={onShow} />,
      },
      { id: 'visits', label: 'Visits', draw: () => <VisitsTab chart={chart} /> },
      {
        id: 'history',
        label: 'History',
        draw: () => <PatientVisitHistory patientId={patientId} patient={{ ...patient }} />,
      },
      {
        id: 'notes',
        label: 'Notes',
        draw: () => <NotesTab chart={chart} readOnly={readOnly} onUnsaved={onUnsaved('notes')} />,
      },
      {
        id: 'treatments',
        label: 'Treatment log',
        draw: () =>
          user && <TreatmentLog patientId={patientId} user={user} visit={visit} readOnly={readOnly} />,
      },
      {
        id: 'body-maps',
        label: 'Body maps',
        draw: () => (
          <PageCard title="Body maps">
            <BodyMapsPanel
              patientId={patientId}
              dateOfBirth={patient.dateOfBirth as string | undefined}
              currentEncounter={visit ?? null}
              canRecord={readOnly ? false : undefined}
              onEditing={onUnsaved('body-maps')}
            />
          </PageCard>
        ),
      },
      {
        id: 'photos',
        label: 'Photos',
        draw: () => <ClinicalPhotoGallery {...who} readOnly={readOnly} encounter={visitLink(visit)} />,
      },
      {
        id: 'documents',
        label: 'Documents',
        draw: () => (
          <>
            <PreviousUploadsPanel {...who} />
            <SavedReports patientId={patientId} patient={{ ...patient }} />
            <PatientSummaryCard {...who} />
          </>
        ),
      },
    ],
    orders: [
      { id: 'orders', label: 'All orders', draw: () => <OrdersTab chart={chart} /> },
      {
        id: 'labs',
        label: 'Laboratory',
        draw: () => (
          <PageCard title="Laboratory orders" flush>
            <LabOrdersList {...who} patientNumber={patientNumber(patient)} />
          </PageCard>
        ),
      },
      { id: 'imaging', label: 'Imaging', draw: () => <ImagingSection {...who} /> },
      { id: 'medicines', label: 'Medicines', draw: () => <MedicinesTab chart={chart} /> },
      { id: 'blood', label: 'Blood', draw: () => <BloodTab {...who} readOnly={readOnly} /> },
    ],
    care: [
      {
        id: 'care-team',
        label: 'Care team',
        draw: () => (
          <CareTeamPanel
            patientId={patientId}
            bedId={chart.visit?.bedId}
            readOnly={readOnly}
            userId={idOf(user)}
          />
        ),
      },
      { id: 'tasks', label: 'Care tasks', draw: () => <TasksTab patientId={patientId} /> },
      {
        id: 'consultations',
        label: 'Referrals and consultations',
        draw: () => <ReferralsSection {...who} consultations={consultations} readOnly={readOnly} />,
      },
      {
        id: 'immunisations',
        label: 'Immunisations',
        draw: () => (
          <>
            {!readOnly && <ImmunizationForms patientId={patientId} patient={patient} />}
            <ImmunisationsTab chart={chart} readOnly={readOnly} />
          </>
        ),
      },
      {
        id: 'surgeries',
        label: 'Surgeries',
        draw: () => <PatientSurgeriesTab patientId={patientId} canPublish={canPublish} />,
      },
      {
        id: 'admissions',
        label: 'Admissions',
        draw: () => <PatientAdmissionsTab patientId={patientId} canPublish={canPublish} />,
      },
    ],
  } satisfies Record<string, ChartSection[]>;
  return withAreaSections<ChartSection>(own, {
    patientId,
    name,
    patient: patient as OpenRecord['patient'],
    encounter: encounterOfVisit(visit),
    visit,
    readOnly,
    Observations,
  });
}
