import type { ReactNode } from 'react';
import { vocabulary } from '#ui/badges/vocabulary';
import { useStoredPicture } from '#ui/documents/viewer/useStoredPicture';
import { PatientBar } from '#ui/people/PatientBar';
import { PLACEHOLDER_AVATAR } from '../../shared/lastAddedPatient';
import { isPatientDeceased } from '../../shared/patientState';
import { whereNow } from '../../shared/presentVisit';
import type { PatientChartData } from '../usePatientChart';
import { AlertChips, KnownConditions } from './AlertChips';

const visitType = vocabulary({ inpatient: ['IPD'], outpatient: ['OPD'], emergency: ['ED'] });

interface ChartHeaderProps {
  chart: PatientChartData;
  onBack?: () => void;
  /** The actions are not seen yet: what is still to come would push them away. */
  later: boolean;
  /** What can be done for the patient. */
  children: ReactNode;
}

/** Whose chart this is and what nobody may overlook; it stays in sight while the chart scrolls. */
export function ChartHeader({ chart, onBack, later, children }: ChartHeaderProps) {
  const { patient, visit, allergyState, retryAllergies } = chart;
  const isDead = isPatientDeceased(patient);
  const photo = patient.profilePhoto;
  const picture = useStoredPicture(photo === PLACEHOLDER_AVATAR ? null : photo).address;
  return (
    <PatientBar
      patient={{ ...patient, isDeceased: isDead }}
      allergies={allergyState}
      onRetry={retryAllergies}
      picture={picture}
      onBack={onBack}
      resultsBelow
      place={!isDead && whereNow(patient, visit)}
      badge={!isDead && visit && <visitType.Badge of={visit.type} />}
      known={<KnownConditions chart={chart} />}
      alerts={<AlertChips chart={chart} />}
    >
      <div className="pd-actions" data-later={later || undefined}>
        {children}
      </div>
    </PatientBar>
  );
}
