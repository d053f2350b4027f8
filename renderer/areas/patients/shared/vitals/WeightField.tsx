import { GrowthField, type GrowthFieldProps } from '#ui/clinical/GrowthField';
import { useWeighing } from '../../services/useWeighing';

interface WeightFieldProps extends Omit<GrowthFieldProps, 'what' | 'person' | 'last'> {
  patientId: string;
}

/** How much a patient weighs now, in kg: the one field for it. */
export const WeightField = ({ patientId, ...field }: WeightFieldProps) => (
  <GrowthField label="Weight" {...field} what="weight" {...useWeighing(patientId)} />
);
