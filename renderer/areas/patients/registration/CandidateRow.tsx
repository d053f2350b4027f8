import { Text } from '@mantine/core';
import type { ReactNode } from 'react';
import { dateOnly, formatDay } from '#core/kit/dates';
import { type DuplicateCandidate, platformIdOf } from '../services/patientRecord';
import { MatchBadge } from '../shared/MatchBadge';
import { PatientPicture } from '../shared/PatientPicture';
import './registration.css';

interface CandidateRowProps {
  patient: DuplicateCandidate;
  ignoreInactive?: boolean;
  children?: ReactNode;
}

const nameOf = ({ firstName, lastName }: DuplicateCandidate) =>
  [firstName, lastName].filter(Boolean).join(' ') || 'Unknown';

const phoneOf = ({ phoneCountryCode, phone, phoneNumber }: DuplicateCandidate) => {
  const number = phone || phoneNumber;
  return number ? [phoneCountryCode, number].filter(Boolean).join(' ') : '';
};

/** Somebody whom a lookup found, with what tells two of one name apart. */
export function CandidateRow({ patient, ignoreInactive, children }: CandidateRowProps) {
  const id = platformIdOf(patient);
  const facts = [
    id ? `ID ${id}` : 'No Velto ID',
    patient.dateOfBirth && `DOB ${formatDay(dateOnly(patient.dateOfBirth))}`,
    phoneOf(patient),
    patient.village,
  ];
  return (
    <div className="reg-candidate">
      <PatientPicture name={nameOf(patient)} photo={patient.profilePhoto} size={40} />
      <div className="reg-candidate-who">
        <Text size="sm" fw={600} truncate>
          {nameOf(patient)}
        </Text>
        <Text size="xs" c="dimmed" truncate>
          {facts.filter(Boolean).join(' • ')}
        </Text>
      </div>
      <MatchBadge patient={patient} ignoreInactive={ignoreInactive} />
      {children}
    </div>
  );
}
