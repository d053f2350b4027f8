import { useWeighing } from '#areas/patients/services/useWeighing';
import { GrowthField, type GrowthFieldProps } from '#ui/clinical/GrowthField';

interface FormWeightProps extends Omit<GrowthFieldProps, 'what' | 'person' | 'last'> {
  patientId: string;
}

/** The patient's own weight: a form asks about it as everybody else does. */
export const FormWeight = ({ patientId, ...field }: FormWeightProps) => (
  <GrowthField {...field} what="weight" {...useWeighing(patientId)} />
);
