/*
 * Adds the manner of death, the next of kin, or both to a death that is already recorded. The
 * record decides which of the two fields appear, the draft collects them, and saving sends only
 * what was filled in before it announces the change.
 */
import { Select } from '@mantine/core';
import { emitDataChanged } from '#core/events/dataChanged';
import { choiceOf } from '#ui/dialogs/choiceOf';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import type { DeceasedListRow, NextOfKin } from '../../services/death';
import { canEnterManner, MANNERS_OF_DEATH } from '../../services/deathRules';
import { registryService } from '../../services/registryService';
import { isNamed, NOBODY } from '../registration/deathForm';
import { NextOfKinRows } from '../registration/NextOfKinRows';

interface CompleteDialogProps {
  death: DeceasedListRow;
  onClose: () => void;
}

/** Enters what whoever registered the death did not know: how it came about, and who belongs to the dead. */
export function CompleteDialog({ death, onClose }: CompleteDialogProps) {
  const asksManner = canEnterManner(death);
  // Kin are asked for only where none are recorded, so this dialog never sends a list for a death
  // that already has one.
  const asksKin = death.nextOfKin.length === 0;
  const draft = useDraft({
    first: { manner: '', nextOfKin: [NOBODY] as NextOfKin[] },
    // One of the two is enough: a manner without kin passes, and so does one named person without
    // a manner.
    check: ({ manner, nextOfKin }) =>
      manner || nextOfKin.some(isNamed) ? {} : { manner: 'Enter something.' },
    save: async ({ manner, nextOfKin }) => {
      // Rows that isNamed rejects are dropped, and an empty part is left out of the call: manner
      // '' with one named row sends { nextOfKin: [row] } and no mannerOfDeath.
      const kin = nextOfKin.filter(isNamed);
      await registryService.completeDeath(death, {
        ...(manner && { mannerOfDeath: manner }),
        ...(kin.length > 0 && { nextOfKin: kin }),
      });
      emitDataChanged('deaths', 'update');
    },
    done: 'Death record completed',
    onDone: onClose,
  });
  return (
    <FormDialog
      title="Complete the death record"
      sub={death.name}
      size={asksKin ? 720 : 440}
      draft={draft}
      submit="Save"
      onClose={onClose}
    >
      {asksManner && (
        <Select
          label="Manner of death"
          description="As the certifying doctor has decided"
          clearable
          mb="md"
          data={[...MANNERS_OF_DEATH]}
          {...choiceOf(draft, 'manner')}
        />
      )}
      {asksKin && (
        <NextOfKinRows rows={draft.values.nextOfKin} onChange={nextOfKin => draft.change({ nextOfKin })} />
      )}
    </FormDialog>
  );
}
