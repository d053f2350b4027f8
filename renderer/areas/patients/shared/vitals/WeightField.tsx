import { ageDaysOf } from '#core/clinical/vitalLimits';
import { GrowthField, type GrowthFieldProps } from '#ui/clinical/GrowthField';
import { patientSex } from '#ui/people/patientIdentity';
import { useLatestWeight } from '../../services/useLatestWeight';
import { useWholePatient } from '../useWholePatient';

interface WeightFieldProps extends Omit<GrowthFieldProps, 'what' | 'person' | 'last'> {
  patientId: string;
}

/** How much a patient weighs now, in kg: the one field for it, which knows the last weighing wherever that was done. */
export function WeightField({ patientId, ...field }: WeightFieldProps) {
  const patient = useWholePatient({ _id: patientId });
  const { data: last } = useLatestWeight(patientId);
  return (
    <GrowthField
      label="Weight"
      {...field}
      what="weight"
      person={{ ageDays: ageDaysOf(patient), sex: patientSex(patient) }}
      last={last && { value: last.kg, at: last.at }}
    />
  );
}
