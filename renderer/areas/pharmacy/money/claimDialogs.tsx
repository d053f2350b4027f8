/*
 * Holds the forms for claiming money from payers: one opens a claim batch for a payer scheme, one
 * adds a missing scheme on the way, and one records money received for a batch. Each form keeps
 * its values in a draft that checks them, sends them, reloads what the caller passed in and then
 * closes the dialog. The scheme form is opened from the batch form and hands the new id back, so
 * that the scheme is selected there at once. Texts for failures come partly from the claim rules.
 */
import { Button, Select, SimpleGrid, Textarea, TextInput } from '@mantine/core';
import { useState } from 'react';
import { useUnclearPayment } from '#areas/billing/shared/useUnclearPayment';
import { formatMoney } from '#core/display/money';
import { statusOf } from '#core/http/ApiError';
import { readAllPages } from '#core/kit/allPages';
import { asNumber, type Fields, idOf, recordOf } from '#core/kit/answers';
import { apiErrorMessage } from '#core/kit/errors';
import { useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { MoneyInput } from '#ui/inputs/MoneyInput';
import { NumberField } from '#ui/inputs/NumberField';
import { inWords } from '../services/pharmacyErrors';
import { pharmacyService } from '../services/pharmacyService';
import { batchProblem, claimBatchOf, remittanceProblem, type SchemeForm, schemeProblem } from './claimRules';
import { payerSchemeOf, schemeLabel } from './saleRules';

interface ClaimDialogProps {
  /**
   * Whatever list the new entry belongs to; the draft gets it so that the list can be fetched
   * again after saving.
   */
  reload: { reload: () => Promise<void> };
  onClose: () => void;
}

/** Gathers what one payer owes and nobody has claimed yet. */
export function NewClaimBatchDialog({ reload, onClose }: ClaimDialogProps) {
  const [isAddingScheme, setIsAddingScheme] = useState(false);
  // Also handed to the scheme dialog as what to reload, so that a scheme added there turns up
  // among the options here.
  const schemes = useLoaded({
    remember: 'payer schemes',
    load: async signal => (await pharmacyService.getPayerSchemes(signal)).map(payerSchemeOf),
    changes: ['payer-schemes'],
  });
  const draft = useDraft({
    first: { payerSchemeId: '', notes: '' },
    check: ({ payerSchemeId }) => (payerSchemeId ? {} : { payerSchemeId: 'Select a payer scheme.' }),
    save: ({ payerSchemeId, notes }) => {
      // Blank notes are left out of the request altogether: spreading an empty string adds no key.
      const batch = { schemeId: payerSchemeId, ...(notes.trim() && { notes: notes.trim() }) };
      return pharmacyService.createClaimBatch(batch).catch(inWords(batchProblem));
    },
    reload,
    done: 'Claim batch created.',
    onDone: onClose,
  });
  const { field, values, change } = draft;
  // The props after the field spread have to stay after it, as they override what it sets. An
  // empty id becomes null, which is how Mantine's Select shows no choice, and the field's own
  // error goes before the one about loading. The scheme dialog is a sibling of the batch form, not
  // a child, so the two forms are not nested.
  return (
    <>
      <FormDialog title="New claim batch" size={520} draft={draft} submit="Create batch" onClose={onClose}>
        <Select
          label="Payer scheme"
          withAsterisk
          searchable
          placeholder={schemes.loading ? 'Loading…' : 'Select a payer scheme'}
          mb="xs"
          data={schemes.data?.map(scheme => ({ value: scheme.id, label: schemeLabel(scheme) })) ?? []}
          {...field('payerSchemeId')}
          error={
            field('payerSchemeId').error ??
            (schemes.error && !schemes.data ? 'The payer schemes could not be loaded.' : undefined)
          }
          value={values.payerSchemeId || null}
        />
        <Button variant="subtle" size="compact-sm" mb="md" onClick={() => setIsAddingScheme(true)}>
          + Add a payer scheme
        </Button>
        <Textarea label="Notes" autosize minRows={2} mb="md" {...field('notes')} />
      </FormDialog>
      {isAddingScheme && (
        <NewSchemeDialog
          reload={schemes}
          onAdded={payerSchemeId => payerSchemeId && change({ payerSchemeId })}
          onClose={() => setIsAddingScheme(false)}
        />
      )}
    </>
  );
}

/**
 * Works on top of the batch dialog, and its onClose closes only itself. The id goes to the caller
 * before the dialog closes; the caller ignores an empty one and keeps its earlier choice.
 */
function NewSchemeDialog({ reload, onAdded, onClose }: ClaimDialogProps & { onAdded: (id: string) => void }) {
  const draft = useDraft({
    first: { name: '', code: '', coverage: '' } as SchemeForm,
    save: async form => {
      // schemeProblem gives one sentence for the whole form, not one per field, so it is thrown
      // here as a failed save, before any request is sent.
      const problem = schemeProblem(form);
      if (problem) throw new Error(problem);
      // Compared with undefined further down, so a coverage of 0 is sent, while a coverage that
      // gives no number is left out.
      const coverage = asNumber(form.coverage);
      const name = form.name.trim();
      const answer = await pharmacyService
        .createPayerScheme({
          name,
          code: form.code.trim(),
          ...(coverage !== undefined && { defaultCoveragePercentage: coverage }),
        })
        .catch(
          inWords(error =>
            statusOf(error) === 403
              ? 'Only a senior pharmacist or an admin can add payer schemes.'
              : apiErrorMessage(error, 'Could not add the payer scheme.'),
          ),
        );
      // Both values are needed after saving: the name for the message, the id for selecting the
      // scheme.
      return { name, id: idOf(recordOf(answer)) };
    },
    reload,
    done: ({ name }) => `Payer scheme ${name} added.`,
    onDone: ({ id }) => {
      onAdded(id);
      onClose();
    },
  });
  const { field } = draft;
  return (
    <FormDialog title="Add a payer scheme" size={480} draft={draft} submit="Add scheme" onClose={onClose}>
      <TextInput label="Scheme name" withAsterisk mb="md" {...field('name')} />
      <SimpleGrid cols={2} mb="md">
        <TextInput label="Code" withAsterisk {...field('code')} />
        <NumberField label="Coverage" unit="%" {...field('coverage')} />
      </SimpleGrid>
    </FormDialog>
  );
}

/** Money that a payer has sent for one batch. */
export function NewRemittanceDialog({ reload, onClose }: ClaimDialogProps) {
  const batches = useLoaded({
    load: async signal => {
      // Goes through all pages, since the select searches only among the options it has been
      // given.
      const { rows } = await readAllPages<Fields>((page, limit) =>
        pharmacyService.getClaimBatches({ page, limit }, signal),
      );
      // claimBatchOf reads a missing status as draft, so batches without one are not offered
      // either.
      return rows.map(claimBatchOf).filter(({ status }) => status !== 'draft');
    },
  });
  // Has two ends that belong together: its onFailed gets the draft's failures, and its hint is
  // shown at the foot of the form.
  const unclear = useUnclearPayment();
  const draft = useDraft({
    first: { claimBatchId: '', referenceNumber: '', amount: '' as number | '', notes: '' },
    // Only the batch is required. A blank amount passes, because remittanceProblem objects only to
    // something entered that is no amount.
    check: ({ claimBatchId, amount }) => {
      const problem = remittanceProblem(amount);
      return {
        ...(!claimBatchId && { claimBatchId: 'Select a claim batch.' }),
        ...(problem && { amount: problem }),
      };
    },
    // Blank fields are dropped from the request, so the server can tell "not given" from an empty
    // text.
    save: ({ claimBatchId, referenceNumber, amount, notes }) =>
      pharmacyService.createRemittance({
        claimBatchId,
        ...(referenceNumber.trim() && { referenceNumber: referenceNumber.trim() }),
        ...(amount && { amount }),
        ...(notes.trim() && { notes: notes.trim() }),
      }),
    reload,
    done: 'Remittance recorded.',
    failed: 'Failed to create remittance.',
    onFailed: unclear.onFailed,
    onDone: onClose,
  });
  const { field, values } = draft;
  // Each option shows number, payer and total, so that batches of the same payer can be told
  // apart. As in the batch form, error and value must follow the field spread to take effect.
  return (
    <FormDialog title="Record a remittance" size={520} draft={draft} submit="Record" onClose={onClose}>
      <Select
        label="Claim batch"
        withAsterisk
        searchable
        mb="md"
        data={
          batches.data?.map(batch => ({
            value: batch.id,
            label: `${batch.number} · ${batch.payer} · ${formatMoney(batch.totalAmount)}`,
          })) ?? []
        }
        {...field('claimBatchId')}
        error={
          field('claimBatchId').error ??
          (batches.error && !batches.data ? 'The claim batches could not be loaded.' : undefined)
        }
        value={values.claimBatchId || null}
      />
      <SimpleGrid cols={2} mb="md">
        <TextInput label="Reference" {...field('referenceNumber')} />
        <MoneyInput label="Amount" {...field('amount')} />
      </SimpleGrid>
      <Textarea label="Notes" autosize minRows={2} mb="md" {...field('notes')} />
      {unclear.hint}
    </FormDialog>
  );
}
