/*
 * Records a fall in a form dialog. The draft hook gets the first values, the check and the save
 * function, and hands back the props that bind each input by its field name. A finished save
 * closes the dialog through the same callback as closing by hand.
 */
import { Button, Checkbox, SimpleGrid, Textarea, TextInput } from '@mantine/core';
import { useState } from 'react';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { type Problems, useDraft } from '#ui/dialogs/useDraft';
import { DateInput } from '#ui/inputs/DateInput';
import { DateTimeInput } from '#ui/inputs/DateTimeInput';
import { TimeInput } from '#ui/inputs/TimeInput';

/**
 * Both the starting values and the source of the type, so a field added here can be bound below at
 * once.
 */
const EMPTY_FALL = { place: '', at: '', seenBy: '', familyTold: false, nextCheck: '', reviewOn: '' };
type Fall = typeof EMPTY_FALL;

/**
 * Spreading false adds no key, so a complete form gives an empty object. A place of blanks alone
 * counts as missing.
 */
const checkFall = ({ place, at }: Fall): Problems<Fall> => ({
  ...(!place.trim() && { place: 'Where did it happen?' }),
  ...(!at && { at: 'When did it happen?' }),
});

interface RecordFallProps {
  patient: string;
  save: (fall: Fall) => Promise<unknown>;
  onClose: () => void;
}

export function RecordFall({ patient, save, onClose }: RecordFallProps) {
  const draft = useDraft({
    first: EMPTY_FALL,
    check: checkFall,
    save,
    done: 'Fall recorded',
    onDone: onClose,
  });
  const { field, tick } = draft;
  return (
    <FormDialog title="Record a fall" sub={patient} draft={draft} submit="Save fall" onClose={onClose}>
      <SimpleGrid cols={{ base: 1, xs: 2 }} mb="md">
        <TextInput label="Place" withAsterisk {...field('place')} />
        <DateTimeInput label="When" withAsterisk {...field('at')} />
        <TimeInput label="Next check" {...field('nextCheck')} />
        <DateInput label="Review on" max="" {...field('reviewOn')} />
      </SimpleGrid>
      <Textarea label="Who saw it" mb="md" {...field('seenBy')} />
      <Checkbox label="The family was told" mb="md" {...tick('familyTold')} />
    </FormDialog>
  );
}

const pretend = async () => {};

export function FormExample() {
  // The form is rendered only while open, so closing unmounts it and its React state is gone at
  // the next opening.
  const [open, setOpen] = useState(true);
  return (
    <>
      <Button m="lg" onClick={() => setOpen(true)}>
        Record a fall
      </Button>
      {open && <RecordFall patient="Mary Kila · 44 y" save={pretend} onClose={() => setOpen(false)} />}
    </>
  );
}
