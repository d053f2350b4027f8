import type { ReactNode } from 'react';
import { asText, idOf, isRecord } from '#core/kit/answers';
import { Tag } from '#ui/badges/Tag';
import { useStoredPicture } from '#ui/documents/viewer/useStoredPicture';
import { PatientBar } from '#ui/people/PatientBar';
import type { PatientRecord } from '../../services/patientRecord';
import { PLACEHOLDER_AVATAR } from '../../shared/lastAddedPatient';
import { isPatientDeceased } from '../../shared/patientState';
import { encounterTypeOf } from '../../shared/presentVisit';
import type { ChartPatient } from '../chartTypes';
import type { PatientChartData } from '../usePatientChart';
import { AlertChips } from './AlertChips';

const TYPE_COLORS = { IPD: 'violet', OPD: 'blue', ED: 'red' } as const;

function placeOf({ ward, bed, bedNumber }: ChartPatient & { bedNumber?: unknown }): string {
  const number = isRecord(bed) ? asText(bed.bedNumber) || asText(bed.name) : idOf(bed);
  const place = asText(bedNumber) || number;
  return [asText(ward), place && `Bed ${place.replace(/^bed\s+/i, '')}`].filter(Boolean).join(', ');
}

interface ChartHeaderProps {
  chart: PatientChartData;
  onBack?: () => void;
  /** What can be done for the patient. */
  children: ReactNode;
}

/** Whose chart this is and what nobody may overlook; it stays in sight while the chart scrolls. */
export function ChartHeader({ chart, onBack, children }: ChartHeaderProps) {
  const { patient, visit, allergyState, allergies } = chart;
  const isDead = isPatientDeceased(patient as PatientRecord);
  const place = placeOf(patient);
  const type = encounterTypeOf(visit?.type ?? patient.type);
  const picture = useStoredPicture(patient.avatar === PLACEHOLDER_AVATAR ? null : patient.avatar).address;
  return (
    <PatientBar
      patient={{ ...patient, isDeceased: isDead }}
      allergies={allergyState}
      onRetry={allergies.reload}
      picture={picture}
      onBack={onBack}
      place={!isDead && place}
      badge={!isDead && type && <Tag color={TYPE_COLORS[type]}>{type}</Tag>}
    >
      {/* Beside the alerts they take no row of their own, which the page would miss on small screens. */}
      <div className="pd-under">
        <AlertChips chart={chart} />
        <div className="pd-actions">{children}</div>
      </div>
    </PatientBar>
  );
}
