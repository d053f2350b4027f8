import { Stack } from '@mantine/core';
import type { ReactNode } from 'react';
import { idOf } from '#core/kit/answers';
import { ageOf } from '#core/kit/dates';
import { getCurrentUser } from '#core/session/sessionStore';
import { CareTeamPanel } from '../care-team/CareTeamPanel';
import type { OpenRecord } from '../services/patientParts';
import { Observations, PatientView, withAreaSections } from '../shared/patientParts';
import { recordSections } from '../shared/record/recordSections';
import type { VitalCard } from '../shared/trends/vitalChart';
import { BloodTab } from './care/BloodTab';
import { FamilyTab } from './care/FamilyTab';
import { TasksTab } from './care/TasksTab';
import { PatientAdmissionsTab } from './episodes/PatientAdmissionsTab';
import { PatientSurgeriesTab } from './episodes/PatientSurgeriesTab';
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
  const { patientId, patient, name, encounter, visit } = chart;
  const shown = recordSections(chart, {
    readOnly,
    canVaccinate: !readOnly,
    onDrawing: onUnsaved('body-maps'),
    consultations,
  });
  const own = {
    record: [
      {
        id: 'overview',
        label: 'Overview',
        draw: () => <ChartOverview chart={chart} onAddVitals={onAddVitals} onShow={onShow} />,
      },
      { id: 'visits', label: 'Visits', draw: () => <VisitsTab chart={chart} /> },
      { id: 'history', label: 'History', draw: shown.history },
      {
        id: 'notes',
        label: 'Notes',
        draw: () => <NotesTab chart={chart} readOnly={readOnly} onUnsaved={onUnsaved('notes')} />,
      },
      { id: 'treatments', label: 'Treatment log', draw: shown.treatments },
      { id: 'body-maps', label: 'Body maps', draw: shown.bodyMaps },
      { id: 'photos', label: 'Photos', draw: shown.photos },
      { id: 'documents', label: 'Documents', draw: shown.documents },
    ],
    orders: [
      { id: 'orders', label: 'All orders', draw: () => <OrdersTab chart={chart} onShow={onShow} /> },
      { id: 'labs', label: 'Laboratory', draw: shown.laboratory },
      { id: 'imaging', label: 'Imaging', draw: shown.imaging },
      { id: 'medicines', label: 'Medicines', draw: () => <MedicinesTab chart={chart} /> },
      {
        id: 'blood',
        label: 'Blood',
        draw: () => <BloodTab patientId={patientId} patientName={name} readOnly={readOnly} />,
      },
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
            userId={idOf(getCurrentUser())}
          />
        ),
      },
      { id: 'family', label: 'Family and contacts', draw: () => <FamilyTab patientId={patientId} /> },
      { id: 'tasks', label: 'Care tasks', draw: () => <TasksTab patientId={patientId} /> },
      { id: 'consultations', label: 'Referrals and consultations', draw: shown.referrals },
      { id: 'immunisations', label: 'Immunisations', draw: shown.immunisations },
      {
        id: 'surgeries',
        label: 'Surgeries',
        draw: () => <PatientSurgeriesTab patientId={patientId} canPublish={canPublish} />,
      },
      {
        id: 'admissions',
        label: 'Admissions',
        draw: () => (
          <Stack gap="md">
            <PatientAdmissionsTab patientId={patientId} canPublish={canPublish} />
            <PatientView view="intensiveCareHistory" patientId={patientId} />
            {(ageOf(patient.dateOfBirth) ?? 99) < 18 && (
              <PatientView view="newbornHistory" patientId={patientId} />
            )}
          </Stack>
        ),
      },
    ],
  } satisfies Record<string, ChartSection[]>;
  return withAreaSections<ChartSection>(own, {
    patientId,
    name,
    patient: patient as OpenRecord['patient'],
    encounter,
    visit,
    readOnly,
    Observations,
  });
}
