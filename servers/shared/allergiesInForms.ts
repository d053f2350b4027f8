import { allergiesIn, saysOnlyYes } from '#core/clinical/allergiesInForms';
import { holdSameSubstance } from '#core/clinical/allergyComparison';
import { isSameAllergen, namesNoAllergy } from '#core/clinical/allergyState';
import type { Call } from '../kit/routes';
import type { Patient } from '../sample/patients';
import { atFacility } from './departmentPolicy';
import { answersInForms } from './formNumbers';
import { mayRead } from './keptForms';
import { allergenOf, allergyEntriesOf, type KnownAllergy, sinceWhen } from './patientNow';
import type { Entry } from './requiredForms';
import { servedHospitals } from './servedHospitals';

/** "Septrin" is co-trimoxazole, whatever it does. */
const isSameAllergy = (one: string, other: string) =>
  isSameAllergen(one, other) || holdSameSubstance(one, other);

const isKnown = (known: readonly string[], name: string) => known.some(each => isSameAllergy(each, name));

/** A pharmacy hands out by what the hospitals that it serves have asked. */
const answersTo: typeof answersInForms = (call, patientId, search) =>
  [call.facilityId, ...servedHospitals(call)]
    .flatMap(place => answersInForms(atFacility(call, place), patientId, search))
    .sort((a, b) => a.at - b.at);

/** What somebody has written into a form, and nobody on the patient's list. */
export function allergiesInForms(
  call: Call,
  patient: Patient,
): {
  named: KnownAllergy[];
  /** Others stand in a form that this person may not read: their names may tell what a clinic keeps to itself. */
  hidden: KnownAllergy[];
} {
  // One that was ended there has been looked into.
  const listed = [
    ...(patient.allergies ?? []).map(String),
    ...call.table('ehr:allergies').by('patientId', patient._id).map(allergenOf),
  ];
  const told = answersTo(call, patient._id, { asked: 'allergies', read: allergiesIn })
    .flatMap(({ id, writtenAt, answers }) =>
      answers.flat().map(allergen => ({ id, allergen, createdAt: new Date(writtenAt()).toISOString() })),
    )
    .filter(({ allergen }) => !isKnown(listed, allergen));
  const isOpen = ({ id }: { id: string }) => {
    const entry = call.table<Entry>('ehr:custom-form-entries').get(id.split(' ')[0]);
    return !entry || mayRead(call, entry);
  };
  const named: KnownAllergy[] = [];
  const names = () => named.map(({ allergen }) => allergen);
  for (const { id, ...allergy } of told)
    if (isOpen({ id }) && !isKnown(names(), allergy.allergen)) named.push(allergy);
  const hidden = told.flatMap(({ id: _, ...allergy }) =>
    isKnown(names(), allergy.allergen) ? [] : { ...allergy, isHidden: true },
  );
  return { named, hidden };
}

/** Whoever wrote last into a form said "Any allergies: yes", and nobody has said since which, or that there is none. */
export function isAllergyUnnamed(call: Call, patient: Patient): boolean {
  const last = answersTo(call, patient._id, { asked: 'allergies', read: saysOnlyYes }).at(-1);
  if (!last?.answers.includes(true)) return false;
  const since = new Date(last.writtenAt()).toISOString();
  const isAnswer = (each: KnownAllergy) => !namesNoAllergy(each.allergen) || sinceWhen(each) > since;
  const { named, hidden } = allergiesInForms(call, patient);
  return named.length + hidden.length === 0 && !allergyEntriesOf(call, patient).some(isAnswer);
}
