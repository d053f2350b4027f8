import { TextInput } from '@mantine/core';
import { MedicineConcerns } from '#areas/pharmacy/shared/MedicineConcerns';
import type { Prescriptions } from './usePrescriptions';

/** What speaks against the medicine; it stands before the fields, and going on needs a reason. */
export function MedicineWarnings({ of }: { of: Prescriptions }) {
  const { draft, change, problems } = of;
  if (!draft.drug) return null;
  const dangerous = draft.warnings.filter(({ severity }) => severity === 'critical');
  return (
    <>
      <MedicineConcerns of={draft.warnings} />
      {dangerous.length > 0 && (
        <TextInput
          label="Why it is given anyway"
          withAsterisk
          value={draft.overrideReason}
          onChange={event => change({ overrideReason: event.currentTarget.value })}
          error={problems.overrideReason}
        />
      )}
    </>
  );
}
