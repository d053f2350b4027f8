import { Select, SimpleGrid } from '@mantine/core';
import { useState } from 'react';
import { patientService } from '#areas/patients/services/patientService';
import { askAboutBirthWeight } from '#core/clinical/growth';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { NumberField } from '#ui/inputs/NumberField';
import type { Birth } from '../../services/birth';
import { gramsOrNull, WEIGHT_GRAMS_HINT } from '../../services/birthRules';
import { registryService } from '../../services/registryService';
import type { BirthDesk } from '../birthDesks';
import { noteBirthChange } from '../noteBirthChange';
import { BLOOD_GROUPS } from '../registration/bloodGroups';

interface BabyDetailsDialogProps {
  desk: BirthDesk;
  birth?: Birth;
  patientId: string;
  name: string;
  /** As the child's record has it. */
  bloodGroup: string;
  onClose: () => void;
}

/** Corrects what a desk may correct of a baby: its blood group and its weight at birth. */
export function BabyDetailsDialog(props: BabyDetailsDialogProps) {
  const { desk, birth, patientId, name, bloodGroup, onClose } = props;
  // As it was opened: what a colleague corrects meanwhile is no change of this person's.
  const [first] = useState({
    bloodGroup: bloodGroup === 'Unknown' ? '' : bloodGroup,
    birthWeightGrams: (birth?.weightGrams ?? '') as number | '',
  });
  const draft = useDraft({
    first,
    check: form => ({
      ...(form.birthWeightGrams !== '' &&
        gramsOrNull(form.birthWeightGrams) === null && { birthWeightGrams: WEIGHT_GRAMS_HINT }),
      ...(!Object.values(form).some(Boolean) &&
        // What was wrong may be taken back without anything in its place.
        !Object.values(first).some(Boolean) && { bloodGroup: 'Enter a blood group or a birth weight.' }),
    }),
    save: async form => {
      if (form.bloodGroup !== first.bloodGroup)
        await patientService.update(patientId, { bloodGroup: form.bloodGroup || 'Unknown' });
      // Emptied, it is taken back: doses must not go by a weight that was wrong.
      if (birth && form.birthWeightGrams !== first.birthWeightGrams)
        await registryService.updateBirth(birth._id, {
          birthWeightGrams: gramsOrNull(form.birthWeightGrams),
        });
      if (birth) noteBirthChange(desk, birth._id);
    },
    done: 'Baby details saved',
    failed: 'Failed to update baby details.',
    onDone: onClose,
  });
  const { birthWeightGrams: grams } = draft.values;
  return (
    <FormDialog title="Correct baby details" sub={name} draft={draft} submit="Save" onClose={onClose}>
      <SimpleGrid cols={2}>
        <Select
          label="Blood group"
          placeholder="Not known"
          clearable
          data={BLOOD_GROUPS}
          {...draft.field('bloodGroup')}
          value={draft.values.bloodGroup || null}
        />
        {birth && (
          <NumberField
            label="Birth weight"
            unit="g"
            decimals={0}
            asks={
              grams === '' || grams === first.birthWeightGrams
                ? ''
                : askAboutBirthWeight(grams, birth.gestationalAgeWeeks ?? undefined)
            }
            {...draft.field('birthWeightGrams')}
          />
        )}
      </SimpleGrid>
    </FormDialog>
  );
}
