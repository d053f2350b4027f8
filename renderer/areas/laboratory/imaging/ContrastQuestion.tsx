import { Alert } from '@mantine/core';
import { usePatientAllergies } from '#areas/patients/services/usePatientAllergies';
import { allergiesInWords, everyAllergy } from '#core/clinical/allergyState';
import { isNameless } from '#core/clinical/allergyWords';
import type { Fields } from '#core/kit/answers';
import { magnetDoubtOf, raysDoubtOf, type WorklistRow } from './worklistRules';

/** Whoever takes the picture may be the first to whom she can say it. */
export const RadiationQuestion = ({ row }: { row: WorklistRow }) => {
  const doubt = raysDoubtOf(row);
  return doubt ? (
    <Alert color="critical" title="Pregnant" role="alert" mb="sm">
      {doubt} Ask the doctor who ordered it.
    </Alert>
  ) : null;
};

/** A pacemaker may be known to nobody but the patient. */
export const MagnetQuestion = ({ row }: { row: WorklistRow }) => {
  const doubt = magnetDoubtOf(row);
  return doubt ? (
    <Alert color="critical" title="Before the magnet" role="alert" mb="sm">
      {doubt}
    </Alert>
  ) : null;
};

/** The ward stays with them; from the door on that is for whoever takes the picture. */
export const AloneQuestion = ({ row: { suicideWarnings } }: { row: WorklistRow }) =>
  suicideWarnings.length > 0 ? (
    <Alert color="critical" title={suicideWarnings.join(', ')} role="alert" mb="sm">
      Don’t leave the patient alone, also before and after the examination.
    </Alert>
  ) : null;

/** Contrast medium can kill whoever does not tolerate it: what is known is read before it is given. */
export function ContrastQuestion({ patient }: { patient: Fields }) {
  const allergies = everyAllergy(usePatientAllergies(patient).allergies);
  const isClear = allergies.kind === 'none';
  const words = allergiesInWords(allergies);
  return (
    <Alert color={isClear ? 'neutral' : 'critical'} title="With contrast medium" role="alert">
      {allergies.kind === 'named' && !isNameless(words) && 'Allergic to '}
      <b>{words}</b>. {!isClear && 'Ask the patient, and the doctor where anything speaks against it.'}
    </Alert>
  );
}
