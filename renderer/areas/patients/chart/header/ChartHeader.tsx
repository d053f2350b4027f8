import type { ReactNode } from 'react';
import { Tag } from '#ui/badges/Tag';
import { useStoredPicture } from '#ui/documents/viewer/useStoredPicture';
import { PatientBar } from '#ui/people/PatientBar';
import { PLACEHOLDER_AVATAR } from '../../shared/lastAddedPatient';
import { isPatientDeceased } from '../../shared/patientState';
import { type PresentVisit, placeOf } from '../../shared/presentVisit';
import type { PatientChartData } from '../usePatientChart';
import { AlertChips } from './AlertChips';

const TYPES: Record<PresentVisit['type'], [label: string, color: string]> = {
  inpatient: ['IPD', 'violet'],
  outpatient: ['OPD', 'blue'],
  emergency: ['ED', 'red'],
};

interface ChartHeaderProps {
  chart: PatientChartData;
  onBack?: () => void;
  /** What can be done for the patient. */
  children: ReactNode;
}

/** Whose chart this is and what nobody may overlook; it stays in sight while the chart scrolls. */
export function ChartHeader({ chart, onBack, children }: ChartHeaderProps) {
  const { patient, visit, allergyState, allergies } = chart;
  const isDead = isPatientDeceased(patient);
  const [type, color] = visit ? TYPES[visit.type] : [];
  const photo = patient.profilePhoto;
  const picture = useStoredPicture(photo === PLACEHOLDER_AVATAR ? null : photo).address;
  return (
    <PatientBar
      patient={{ ...patient, isDeceased: isDead }}
      allergies={allergyState}
      onRetry={allergies.reload}
      picture={picture}
      onBack={onBack}
      resultsBelow
      place={!isDead && visit && placeOf(visit, patient.away)}
      badge={!isDead && type && <Tag color={color}>{type}</Tag>}
    >
      {/* Beside the alerts they take no row of their own, which the page would miss on small screens. */}
      <div className="pd-under">
        <AlertChips chart={chart} />
        <div className="pd-actions">{children}</div>
      </div>
    </PatientBar>
  );
}
