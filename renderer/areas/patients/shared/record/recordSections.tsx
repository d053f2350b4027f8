import { Stack } from '@mantine/core';
import type { ReactNode } from 'react';
import { PatientFormsBar } from '#areas/forms/shared/PatientFormsBar';
import type { Fields } from '#core/kit/answers';
import { getCurrentUser } from '#core/session/sessionStore';
import { PageCard } from '#ui/page/PageCard';
import { patientNumber } from '#ui/people/patientFacts';
import { SavedReports } from '#ui/print/patientPapers';
import { ClinicalPhotoGallery } from '../../photos/ClinicalPhotoGallery';
import { PatientSummaryCard } from '../../summary/PatientSummaryCard';
import { PatientVisitHistory } from '../../timeline/PatientVisitHistory';
import { PreviousUploadsPanel } from '../../uploads/PreviousUploadsPanel';
import { BodyMapsPanel } from '../body-maps/BodyMapModal';
import { LabOrdersList } from '../orders/LabOrdersList';
import { type PresentVisit, visitLink } from '../presentVisit';
import { ImmunisationsTab, type VaccinatedPatient } from '../vaccination/ImmunisationsTab';
import { ImagingSection, ReferralsSection } from './RequestSections';
import { TreatmentLog } from './TreatmentLog';

/** Whose record is open, with what the chart and the profile have both read of it. */
interface OpenedRecord extends VaccinatedPatient {
  name: string;
  visit?: PresentVisit;
}

interface SectionOptions {
  /** Nothing is recorded from here. */
  readOnly: boolean;
  /** False where vaccinations are only read, though other things may be recorded. */
  canVaccinate: boolean;
  /** Told whether a body map is being drawn that leaving would lose. */
  onDrawing?: (isDrawing: boolean) => void;
  /** The opinions that were asked for, in place of the plain list. */
  consultations?: ReactNode;
}

/** What the chart and the profile show alike. Each gives these sections its own names and order. */
export function recordSections(record: OpenedRecord, options: SectionOptions) {
  const { patientId, name, visit } = record;
  const { readOnly, canVaccinate, onDrawing, consultations } = options;
  const patient: Fields = { ...record.patient, _id: patientId };
  const who = { patientId, patientName: name };
  const user = getCurrentUser();
  return {
    history: () => <PatientVisitHistory patientId={patientId} patient={patient} />,
    treatments: () =>
      user && <TreatmentLog patientId={patientId} user={user} visit={visit} readOnly={readOnly} />,
    bodyMaps: () => (
      <PageCard title="Body maps">
        <BodyMapsPanel
          patientId={patientId}
          dateOfBirth={record.patient.dateOfBirth}
          currentEncounter={visit ?? null}
          canRecord={readOnly ? false : undefined}
          onEditing={onDrawing}
        />
      </PageCard>
    ),
    photos: () => <ClinicalPhotoGallery {...who} readOnly={readOnly} encounter={visitLink(visit)} />,
    documents: () => (
      <PreviousUploadsPanel {...who}>
        <Stack>
          <SavedReports patientId={patientId} patient={patient}>
            <PatientSummaryCard {...who} />
          </SavedReports>
        </Stack>
      </PreviousUploadsPanel>
    ),
    laboratory: () => (
      <PageCard title="Laboratory orders" flush>
        <LabOrdersList {...who} patientNumber={patientNumber(patient)} />
      </PageCard>
    ),
    imaging: () => <ImagingSection {...who} />,
    referrals: () => <ReferralsSection {...who} consultations={consultations} readOnly={readOnly} />,
    immunisations: () => (
      <>
        {!readOnly && (
          <PatientFormsBar
            touchpoint="immunization.visit"
            title="Immunization forms"
            patientId={patientId}
            patient={record.patient}
          />
        )}
        <ImmunisationsTab record={record} readOnly={!canVaccinate} />
      </>
    ),
  } satisfies Record<string, () => ReactNode>;
}
