import { Text } from '@mantine/core';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { pharmacyService } from '../services/pharmacyService';
import { endsWith, type ListChange } from './listChange';
import { medicineCount } from './medicineList';

const NOTHING = {};

export function RemoveMedicineModal({ id, name, ...change }: ListChange & { id: string; name: string }) {
  const draft = useDraft({
    first: NOTHING,
    save: () => pharmacyService.deleteFacilityDrug(id),
    ...endsWith(change),
    done: `${name} removed`,
    failed: 'Could not remove the medicine',
  });
  return (
    <FormDialog
      title="Remove medicine"
      size={460}
      draft={draft}
      submit="Remove"
      danger
      onClose={change.onClose}
    >
      <Text mb="md">
        Remove <b>{name}</b> from your list? Doctors will then see it as non-formulary.
      </Text>
    </FormDialog>
  );
}

export function BulkRemoveModal({ ids, ...change }: ListChange & { ids: readonly string[] }) {
  const draft = useDraft({
    first: NOTHING,
    save: async () => (await pharmacyService.bulkDeleteFacilityDrugs(ids)).deleted ?? ids.length,
    ...endsWith(change),
    done: deleted => `${deleted} removed from your list`,
    failed: 'Could not remove the medicines',
  });
  return (
    <FormDialog
      title="Remove medicines"
      size={460}
      draft={draft}
      submit={`Remove ${ids.length}`}
      danger
      onClose={change.onClose}
    >
      <Text mb="md">
        Remove {medicineCount(ids.length)} from your list? Doctors will then see them as non-formulary.
      </Text>
    </FormDialog>
  );
}
