/*
 * Draws one found patient as a row: picture, name, a line of identifying facts, a match badge and
 * whatever controls the caller passes as children. Missing facts stay in the list as falsy
 * entries, and one filter at the end drops them, so no stray separators appear.
 */
import { Text } from '@mantine/core';
import type { ReactNode } from 'react';
import { patientBirth, patientSex } from '#ui/people/patientIdentity';
import { type Patient, platformIdOf } from '../services/patient';
import { type FoundPatient, MatchBadge } from '../shared/MatchBadge';
import { PatientPicture } from '../shared/PatientPicture';
import './registration.css';

interface CandidateRowProps {
  patient: FoundPatient;
  ignoreInactive?: boolean;
  children?: ReactNode;
}

/**
 * The parts are joined only when there is a first name. Without one the stored `name` is used, and
 * failing that 'Unknown'.
 */
const nameOf = ({ firstName, middleName, lastName, name }: Patient) =>
  (firstName && [firstName, middleName, lastName].filter(Boolean).join(' ')) || name || 'Unknown';

/**
 * A missing number is given back as it is, so a country code is not shown alone.
 */
const phoneOf = ({ phoneCountryCode, phoneNumber }: Patient) =>
  phoneNumber && [phoneCountryCode, phoneNumber].filter(Boolean).join(' ');

/** Somebody whom a lookup found, with what tells two of one name apart. */
export function CandidateRow({ patient, ignoreInactive, children }: CandidateRowProps) {
  const id = platformIdOf(patient);
  const facts = [
    id ? `ID ${id}` : 'No Velto ID',
    `Born ${patientBirth(patient)}`,
    patientSex(patient),
    phoneOf(patient),
    patient.village,
  ];
  return (
    <div className="reg-candidate">
      <PatientPicture name={nameOf(patient)} photo={patient.profilePhoto} size={40} />
      <div className="reg-candidate-who">
        <Text size="sm" fw={600}>
          {nameOf(patient)}
        </Text>
        <Text size="xs" c="dimmed">
          {facts.filter(Boolean).join(' • ')}
        </Text>
      </div>
      <MatchBadge patient={patient} ignoreInactive={ignoreInactive} />
      {children}
    </div>
  );
}
