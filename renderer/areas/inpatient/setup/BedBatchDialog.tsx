/*
 * Offers a form for numbered beds in a ward that is already saved, makes them, and lets the user
 * repeat just those that failed. On saving, `bedsOfBatch` turns the form into bed records, and
 * `createWardBeds` sends them in turn while reporting each step for the progress bar. Failures are
 * kept in the `left` ref, from which the next save starts. From then on the inputs are disabled,
 * because a retry sends the kept records and would ignore changes to the form.
 */
import { Checkbox, Group, Progress, Select, SimpleGrid, Text, TextInput } from '@mantine/core';
import { useRef, useState } from 'react';
import { getCurrencySymbol } from '#core/display/money';
import type { Fields } from '#core/kit/answers';
import { apiErrorMessage } from '#core/kit/errors';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { NumberText } from '#ui/inputs/NumberText';
import { bedManagementService, type Ward } from '../services/bedManagementService';
import { BED_TYPES } from '../shared/wardOptions';
import { BED_EQUIPMENT, BED_EQUIPMENT_FLAGS } from '../vocabulary';
import { type BedBatch, bedsOfBatch } from './wardRules';

/**
 * `done` counts attempts, failed ones included, so the bar reaches its end even if no bed was
 * made.
 */
interface Step {
  done: number;
  total: number;
  failed: number;
}

/** Makes beds one after the other, in their order; answers those that failed, with the first reason. */
export async function createWardBeds(
  beds: readonly Fields[],
  tell: (step: Step) => void,
): Promise<{ failed: Fields[]; reason: unknown }> {
  const failed: Fields[] = [];
  let reason: unknown;
  for (const [index, bed] of beds.entries()) {
    // The error is caught for each bed, so one that is refused doesn't stop those after it, and
    // the returned promise doesn't reject on its account.
    await bedManagementService.create(bed).catch((error: unknown) => {
      // Later errors don't replace the first one; all the beds concerned are still listed in
      // `failed`.
      reason ??= error;
      failed.push(bed);
    });
    tell({ done: index + 1, total: beds.length, failed: failed.length });
  }
  return { failed, reason };
}

interface BedBatchDialogProps {
  ward: Ward;
  first: BedBatch;
  reload: () => Promise<void>;
  onClose: () => void;
}

/**
 * Whole numbers from 1 to 999 without leading zeros: "12" and " 7 " pass, while "0", "07" and
 * "1000" don't.
 */
const isCount = (text: string) => /^[1-9]\d{0,2}$/.test(text.trim());

/** The beds that a ward still lacks, made in one go. */
export function BedBatchDialog({ ward, first, reload, onClose }: BedBatchDialogProps) {
  const [step, setStep] = useState<Step>();
  // A second try makes only those that are missing.
  const left = useRef<Fields[]>(undefined);
  const draft = useDraft({
    first,
    // `first` is renamed here because the prop of that name holds the whole initial batch.
    // Spreading `false` adds no key, so a valid field leaves no message.
    check: ({ prefix, count, first: number }) => ({
      ...(!prefix.trim() && { prefix: 'Please enter how the numbers begin.' }),
      ...(!isCount(count) && { count: 'Between 1 and 999' }),
      ...(!isCount(number) && { first: 'Between 1 and 999' }),
    }),
    save: async batch => {
      const beds = left.current ?? bedsOfBatch(batch, ward.id);
      const { failed, reason } = await createWardBeds(beds, setStep);
      if (failed.length === 0) return beds.length;
      // Must happen before the throw, or the next try would make the whole batch again. If 3 of 10
      // beds fail, the second try sends those 3, and its message counts "of 3".
      left.current = failed;
      const numbers = failed.map(({ bedNumber }) => bedNumber).join(', ');
      throw new Error(
        `${failed.length} of ${beds.length} beds were not made (${numbers}): ${apiErrorMessage(reason)}`,
      );
    },
    reload: { reload },
    done: `The beds of ${ward.name} were added`,
    onDone: onClose,
    // A failed save may still have made some beds, so the data is loaded anew here too, without
    // waiting for it.
    onFailed: () => void reload(),
  });
  const { field, tick } = draft;
  // Changing a ref draws nothing by itself; this is picked up whenever the dialog renders next.
  const isRetry = left.current !== undefined;
  return (
    <FormDialog
      title={`Add the beds of ${ward.name}`}
      sub="The ward is saved. Without beds nobody can be admitted to it."
      draft={draft}
      submit={isRetry ? 'Try the missing ones again' : 'Add beds'}
      onClose={onClose}
    >
      <SimpleGrid cols={2} spacing="sm" mb="sm">
        <TextInput label="Numbers begin with" disabled={isRetry} {...field('prefix')} />
        <TextInput label="First number" inputMode="numeric" disabled={isRetry} {...field('first')} />
        <TextInput label="How many" inputMode="numeric" disabled={isRetry} {...field('count')} />
        <Select
          label="Bed type"
          data={BED_TYPES}
          allowDeselect={false}
          disabled={isRetry}
          {...field('bedType')}
        />
        <NumberText
          label="Daily rate"
          unit={getCurrencySymbol()}
          disabled={isRetry}
          {...field('dailyRate')}
        />
      </SimpleGrid>
      <Group gap="md" mb="md" role="group" aria-label="Equipment">
        {BED_EQUIPMENT_FLAGS.map(flag => (
          <Checkbox key={flag} label={BED_EQUIPMENT[flag].label} disabled={isRetry} {...tick(flag)} />
        ))}
      </Group>
      {step && (
        <>
          <Progress value={(step.done / step.total) * 100} aria-label="Beds made" mb={4} />
          <Text size="sm" role="status" mb="md">
            {step.done} of {step.total} tried
            {step.failed > 0 && `, ${step.failed} failed`}
          </Text>
        </>
      )}
    </FormDialog>
  );
}
