import { Radio, Stack, Text } from '@mantine/core';
import { asText } from '#core/kit/answers';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { bedManagementService, type Ward } from '../services/bedManagementService';

const isNicu = ({ type }: Ward) => type.toLowerCase() === 'nicu';
const isInUse = ({ isActive, status }: Ward) => isActive !== false && status !== 'inactive';

/** "ICU · 12 beds · Paediatrics" */
function wardFacts({ type, totalBeds, departments }: Ward): string {
  const kind = /^n?icu$/i.test(type) ? type.toUpperCase() : (type || 'general').replaceAll('_', ' ');
  const names = Array.isArray(departments) ? departments.map(asText).filter(Boolean).join(', ') : '';
  return [kind, `${totalBeds ?? 0} beds`, names].filter(Boolean).join(' · ');
}

interface MarkWardAsNicuDialogProps {
  onClose: () => void;
  onMarked: () => void;
}

/** Makes a ward that is there already the newborn unit. */
export function MarkWardAsNicuDialog({ onClose, onMarked }: MarkWardAsNicuDialogProps) {
  const wards = useLoaded({
    load: async signal =>
      (await bedManagementService.getWards(undefined, signal)).filter(ward => isInUse(ward) && !isNicu(ward)),
  });
  const draft = useDraft({
    first: { wardId: '' },
    check: ({ wardId }) => (wardId ? {} : { wardId: 'Choose a ward' }),
    save: ({ wardId }) => bedManagementService.updateWard(wardId, { type: 'nicu' }),
    failed: 'Could not update the ward.',
    done: 'The ward is the NICU ward now',
    onDone: () => {
      onMarked();
      onClose();
    },
  });
  return (
    <FormDialog title="Use an existing ward as NICU" draft={draft} submit="Use as NICU" onClose={onClose}>
      <Text size="sm" mb="md">
        If your newborn unit already exists as a ward — Special Care Nursery, SCBU, Neonatal Unit — pick it
        here. It becomes the NICU ward with the beds and department it already has.
      </Text>
      <Loaded
        from={wards}
        failed="Could not load the wards."
        empty="There are no other wards. Create a NICU ward instead."
      >
        {rows => (
          <Radio.Group aria-label="Ward" {...draft.field('wardId')}>
            <Stack gap="xs">
              {rows.map(ward => (
                <Radio key={ward.id} value={ward.id} label={ward.name} description={wardFacts(ward)} />
              ))}
            </Stack>
          </Radio.Group>
        )}
      </Loaded>
    </FormDialog>
  );
}
