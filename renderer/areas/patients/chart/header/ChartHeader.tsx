import { ActionIcon, Title } from '@mantine/core';
import { IconArrowLeft } from '@tabler/icons-react';
import type { ReactNode } from 'react';
import { asText, idOf, isRecord } from '#core/kit/answers';
import { Tag } from '#ui/badges/Tag';
import { patientAge, patientNumber } from '#ui/people/patientFacts';
import type { PatientRecord } from '../../services/patientRecord';
import { inWords, keyOf } from '../../shared/cards/cardVocabulary';
import { PatientPicture } from '../../shared/PatientPicture';
import { isPatientDeceased } from '../../shared/patientState';
import { gender } from '../../vocabulary';
import type { ChartPatient } from '../chartTypes';

const TYPE_COLORS: Record<string, string> = { IPD: 'violet', OPD: 'blue', ED: 'red' };

const placeOf = ({ ward, bed, bedNumber }: ChartPatient & { bedNumber?: unknown }) => {
  const number = isRecord(bed) ? asText(bed.bedNumber) || asText(bed.name) : idOf(bed);
  const place = asText(bedNumber) || number;
  return [asText(ward), place && `Bed ${place}`];
};

interface ChartHeaderProps {
  patient: ChartPatient;
  name: string;
  onBack?: () => void;
  /** What can be done for the patient. */
  children: ReactNode;
}

/** Whose chart this is. */
export function ChartHeader({ patient, name, onBack, children }: ChartHeaderProps) {
  const sex = keyOf(patient.gender);
  const facts = [
    patientNumber(patient),
    patientAge(patient),
    gender.has(sex) ? gender.label(sex) : inWords(sex),
    ...placeOf(patient),
  ].filter(fact => fact && fact !== 'N/A');
  const type = asText(patient.type).toUpperCase();
  return (
    <header className="pd-header">
      {onBack && (
        <ActionIcon aria-label="Back" size="lg" onClick={onBack}>
          <IconArrowLeft size={20} />
        </ActionIcon>
      )}
      <PatientPicture name={name} photo={patient.avatar} size={48} />
      <div className="pd-who">
        <Title order={1} lineClamp={3} title={name}>
          {name}
        </Title>
        <p>
          {facts.join(' · ')}
          {isPatientDeceased(patient as PatientRecord) ? (
            <Tag color="neutral">Deceased</Tag>
          ) : (
            type && <Tag color={TYPE_COLORS[type] ?? 'gray'}>{type}</Tag>
          )}
        </p>
      </div>
      <div className="pd-actions">{children}</div>
    </header>
  );
}
