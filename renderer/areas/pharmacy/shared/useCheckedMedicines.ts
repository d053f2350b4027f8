import { useState } from 'react';
import { type AllergyState, areStillLoading } from '#core/clinical/allergyState';
import { type OrderedMedicine, orderConcerns, unknownConcerns } from '#core/clinical/medicineChecks';
import { useLoaded } from '#ui/data/useLoaded';
import type { PrescribingWarning } from '../services/medicationOrdersService';
import { askServer, withDouble, withKnownAllergy } from '../services/medicineChecks';
import { type DosedPatientNow, useDosedPatient } from '../services/useDosedPatient';

/** A medicine with what a pharmacy's list knows of it. */
export interface MedicineToCheck extends OrderedMedicine {
  medicineId?: string;
  drugClass?: string;
}

export interface CheckOptions {
  /** Nobody orders a dose here: it is sold, or was given already. */
  withoutDose?: boolean;
  /** The patient has it already, and goes on with it: that says nothing against it. */
  isRepeat?: boolean;
}

export interface CheckedMedicine {
  medicine: MedicineToCheck;
  /** What speaks against it, from this screen and from the server. */
  concerns: readonly PrescribingWarning[];
}

/** Why medicines are given in spite of a danger, by their names; the others are not among them. */
export type OverrideReasons = Readonly<Record<string, string>>;

export const isDanger = ({ severity }: PrescribingWarning): boolean => severity === 'critical';

const notChecked = (message: string, advice: string): PrescribingWarning[] => [
  { kind: 'dose', severity: 'warning', message, advice },
];
const NO_DOSE = notChecked('The dose is not known here.', 'Look at the order before the patient goes home.');
const NO_BODY = notChecked(
  'The dose was not checked: age or weight could not be loaded.',
  'Check it yourself.',
);
const NO_KIDNEYS = notChecked('The kidneys could not be looked up.', 'Ask for the newest creatinine.');

/** What the line itself says, for this body. */
export function lineConcerns(
  medicine: MedicineToCheck,
  { body, kidneysFailed }: DosedPatientNow,
  { withoutDose }: CheckOptions,
): PrescribingWarning[] {
  const unknown = unknownConcerns(medicine);
  if (withoutDose)
    return [...unknown, ...(body ? orderConcerns({ ...medicine, dosage: undefined }, body) : [])];
  if (medicine.dosage === undefined || medicine.dosage === '') return [...unknown, ...NO_DOSE];
  if (!body) return [...unknown, ...NO_BODY];
  return [...unknown, ...orderConcerns(medicine, body), ...(kidneysFailed ? NO_KIDNEYS : [])];
}

/** As the server's check and the comparison with allergies name it. */
const namedMedicine = ({ medicationName, brandName, ...more }: MedicineToCheck) => ({
  drug: medicationName,
  brand: brandName,
  drugClass: more.drugClass,
  route: more.route,
  medicineId: more.medicineId,
});

/**
 * The one check of medicines, wherever they are ordered, continued, refilled or given: dose, kidneys, allergies, interactions,
 * pregnancy, open critical results, and what the patient takes already. `CheckedMedicines` draws it.
 */
export function useCheckedMedicines(
  patientId: string,
  medicines: readonly MedicineToCheck[],
  allergies: AllergyState,
  options: CheckOptions = {},
) {
  const [typed, setTyped] = useState<OverrideReasons>({});
  const named = medicines.map(namedMedicine);
  const besides = (medicine: object) => named.filter(other => other !== medicine);
  const asked = useLoaded({
    choice: [patientId, JSON.stringify(named.map(({ drug, medicineId }) => [drug, medicineId]))],
    when: patientId !== '' && medicines.length > 0,
    load: signal => Promise.all(named.map(each => askServer(patientId, each, besides(each), signal))),
    changes: ['allergies', 'patients', 'medications'],
  });
  const dosed = useDosedPatient(patientId);
  const checked = medicines.map(
    (medicine, at): CheckedMedicine => ({
      medicine,
      concerns: [
        ...lineConcerns(medicine, dosed, options),
        ...withDouble(
          named[at]!,
          besides(named[at]!),
          withKnownAllergy(named[at]!, allergies, asked.data?.[at] ?? []),
        ).filter(({ kind }) => !options.isRepeat || kind !== 'duplicate'),
      ],
    }),
  );
  const reasons: OverrideReasons = Object.fromEntries(
    checked
      .filter(({ concerns }) => concerns.some(isDanger))
      .map(({ medicine: { medicationName } }) => [medicationName, typed[medicationName]?.trim() ?? '']),
  );
  const isDangerous = Object.keys(reasons).length > 0;
  const isChecking = asked.loading || dosed.isLoading || areStillLoading(allergies);
  return {
    medicines: checked,
    isDangerous,
    isChecking,
    /** The server has answered; else its part is missing. */
    isChecked: asked.data !== undefined,
    checkAgain: () => void asked.reload(),
    typed,
    setReason: (medicationName: string, reason: string) =>
      setTyped(before => ({ ...before, [medicationName]: reason })),
    reasons,
    /** Whoever goes on against a danger says why, of each medicine by itself. */
    mayGoOn: !isChecking && Object.values(reasons).every(reason => reason.length >= 3),
  };
}

export type CheckedMedicinesState = ReturnType<typeof useCheckedMedicines>;
