/*
 * Compares a ward's gender policy with the patient's gender and, where they differ, yields the
 * facts that genderPolicyText puts into a sentence.
 */
import { patientOf } from '#areas/patients/services/patient';
import { asText, type Fields } from '#core/kit/answers';
import type { Ward } from '../services/bedManagementService';

export interface GenderWarning {
  wardName: string;
  policy: string;
  patientGender: string;
}

const POLICIES: Record<string, [gender: string, label: string]> = {
  female_only: ['female', 'Female Only'],
  male_only: ['male', 'Male Only'],
};

/** The ward is for others; somebody may still go there once a person has said that it is meant. */
export function wardGenderWarning(
  ward: Pick<Ward, 'name' | 'genderPolicy'> | undefined,
  patient: Fields | undefined,
  acknowledged = false,
): GenderWarning | undefined {
  // A policy such as 'mixed' finds no entry and leaves both names undefined, which ends in no
  // warning below.
  const [gender, policy] = POLICIES[asText(ward?.genderPolicy)] ?? [];
  const { gender: patientGender } = patientOf(patient ?? {});
  // A patient without a known gender raises no warning. In a 'female_only' ward 'male' gets one
  // with the label 'Female Only', while 'female' matches and gets none.
  if (acknowledged || !policy || !patientGender || patientGender === gender) return undefined;
  return { wardName: ward?.name || 'This ward', policy, patientGender };
}

export const genderPolicyText = ({ wardName, policy }: GenderWarning): string =>
  `${wardName} is ${policy}. Please acknowledge the gender policy warning before proceeding.`;
