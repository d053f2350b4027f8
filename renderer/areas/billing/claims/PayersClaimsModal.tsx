import { Alert, Button, SegmentedControl, Select, SimpleGrid, Text, TextInput } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { useState } from 'react';
import { formatMoney } from '#core/display/money';
import { roundMoney, sumMoney } from '#core/kit/cents';
import { formatDay } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { Below } from '#ui/data/Below';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { StatusActions } from '#ui/dialogs/StatusActions';
import { useDraft } from '#ui/dialogs/useDraft';
import { MoneyInput } from '#ui/inputs/MoneyInput';
import { StatTiles } from '#ui/page/StatTiles';
import type { IdentifiedPatient } from '#ui/people/patientIdentity';
import { InlineForm } from '#ui/record/InlineForm';
import { type InvoicePayer, invoicePayersService } from '../services/invoicePayersService';
import { makeSure } from '../shared/makeSure';
import { PatientLine } from '../shared/PatientLine';
import { useBillingRights } from '../shared/useBillingRights';
import { PAYER_CLAIM_STATUSES, PAYER_TYPES } from '../vocabulary';
import { bearsClaim, type CoverageMode, claimState, coverageOf, splitOf } from './claimRules';
import { claimSteps } from './claimSteps';
import './claims.css';
import { NumberField } from '#ui/inputs/NumberField';

interface PayersClaimsModalProps {
  invoice: {
    id: string;
    invoiceNumber: string;
    patientName: string;
    patient: IdentifiedPatient & { _id: string };
    totalAmount: number;
  };
  onChanged?: () => void;
  onClose: () => void;
}

/** Who pays an invoice: insurers, schemes and employers their part, the patient the rest. */
export function PayersClaimsModal({ invoice, onChanged, onClose }: PayersClaimsModalProps) {
  const { id, totalAmount } = invoice;
  const [adds, setAdds] = useState(false);
  const rights = useBillingRights();
  const payers = useLoaded({
    choice: [id],
    load: signal => invoicePayersService.listInvoicePayers(id, signal),
    changes: ['invoice-payers'],
  });
  const split = payers.data && splitOf(totalAmount, payers.data);
  const figure = (amount: number | undefined) =>
    amount === undefined ? (payers.error ? null : undefined) : formatMoney(amount);
  return (
    <Dialog
      title="Payers & Insurance Claims"
      sub={<PatientLine patient={invoice.patient} name={invoice.patientName} about={invoice.invoiceNumber} />}
      size={720}
      onClose={onClose}
      foot={leave => (
        <Button variant="default" onClick={leave}>
          Close
        </Button>
      )}
    >
      <StatTiles
        tiles={[
          { label: 'Invoice total', value: formatMoney(totalAmount) },
          { label: 'Insurer / scheme covers', value: figure(split?.covered) },
          { label: 'Patient co-pay', value: figure(split?.copay) },
        ]}
      />
      {split && split.shortfall > 0 && (
        <Alert color="yellow" icon={<IconAlertTriangle size={18} />} mb="md">
          The insurer agreed to {formatMoney(split.agreed)} but settled {formatMoney(split.covered)} —{' '}
          <b>{formatMoney(split.shortfall)} was denied</b> and has moved into the patient's share. Collect it
          from the patient or write it off.
        </Alert>
      )}
      <Loaded from={payers} failed="Failed to load payers.">
        {rows => (
          <div className="cl-payers">
            {rows.length === 0 && (
              <Text size="sm" c="dimmed">
                No payers yet. Add an insurer to split this bill into a claim + patient co-pay.
              </Text>
            )}
            {rows.map(payer => (
              <PayerCard
                key={payer.id}
                payer={payer}
                invoice={invoice}
                mayAct={rights.mayWrite}
                reload={payers}
                onChanged={onChanged}
              />
            ))}
          </div>
        )}
      </Loaded>
      <Below of={[payers]}>
        {adds ? (
          <AddPayer
            invoice={invoice}
            covered={split?.covered}
            reload={payers}
            onAdded={() => {
              setAdds(false);
              onChanged?.();
            }}
            onClose={() => setAdds(false)}
          />
        ) : (
          rights.mayWrite && (
            <Button variant="default" mb="md" onClick={() => setAdds(true)}>
              + Add payer / split bill
            </Button>
          )
        )}
      </Below>
    </Dialog>
  );
}

interface Reloadable {
  reload: () => Promise<void>;
}

interface PayerCardProps {
  payer: InvoicePayer;
  invoice: PayersClaimsModalProps['invoice'];
  mayAct: boolean;
  reload: Reloadable;
  onChanged?: () => void;
}

function PayerCard({ payer, invoice, mayAct, reload, onChanged }: PayerCardProps) {
  const state = claimState(payer);
  const steps = claimSteps(payer);
  const hasClaim = bearsClaim(payer);
  const { denialReason, denialReasonCode, appealNotes, expectedPaymentDate } = payer;
  const facts = [
    `Covers ${formatMoney(payer.coverageAmount)}${payer.coveragePercentage > 0 ? ` (${roundMoney(payer.coveragePercentage)}%)` : ''}`,
    payer.approvedAmount !== undefined && `Approved ${formatMoney(payer.approvedAmount)}`,
    Boolean(payer.deniedAmount) && `Denied ${formatMoney(payer.deniedAmount)}`,
    payer.claimId && `Claim #${payer.claimId}`,
    !denialReason && expectedPaymentDate && `Payment expected ${formatDay(expectedPaymentDate)}`,
  ];
  return (
    <section className="cl-payer" aria-label={payer.payerName}>
      <header>
        <div>
          <b>{payer.payerName}</b>
          <small>
            {[PAYER_TYPES.label(payer.payerType), payer.policyNumber].filter(Boolean).join(' · ')}
          </small>
        </div>
        {hasClaim ? (
          <PAYER_CLAIM_STATUSES.Badge of={PAYER_CLAIM_STATUSES.has(state) ? state : 'none'} />
        ) : (
          <Tag>Direct bill</Tag>
        )}
      </header>
      <p>{facts.filter(Boolean).join(' · ')}</p>
      {denialReason && (
        <p className="cl-denied">
          Denied{denialReasonCode && ` (${denialReasonCode})`}: {denialReason}
        </p>
      )}
      {appealNotes && <p>Appeal: {appealNotes}</p>}
      {!hasClaim && <p>Billed directly to this payer — no insurance claim needed.</p>}
      {hasClaim && steps.length === 0 && (
        <p>{PAYER_CLAIM_STATUSES.label(state)} — this claim is closed, no further action.</p>
      )}
      {mayAct && (
        <StatusActions
          of={payer}
          actions={steps}
          about={
            <PatientLine
              patient={invoice.patient}
              name={invoice.patientName}
              about={`${invoice.invoiceNumber} · ${payer.payerName}`}
            />
          }
          reload={reload}
          onDone={onChanged}
        />
      )}
    </section>
  );
}

const EMPTY = {
  payerType: 'primary_insurance',
  payerName: '',
  policyNumber: '',
  coverage: '' as number | '',
  mode: 'percent' as CoverageMode,
};

interface AddPayerProps {
  invoice: PayersClaimsModalProps['invoice'];
  /** What others pay already, once that is known. */
  covered: number | undefined;
  reload: Reloadable;
  onAdded: () => void;
  onClose: () => void;
}

function AddPayer({ invoice, covered, reload, onAdded, onClose }: AddPayerProps) {
  const { totalAmount } = invoice;
  const draft = useDraft({
    first: EMPTY,
    check: ({ payerName }) => (payerName.trim() ? {} : { payerName: 'Enter the payer name.' }),
    save: async ({ payerType, payerName, policyNumber, coverage, mode }) => {
      const cover = coverageOf(totalAmount, coverage, mode);
      const together = sumMoney([covered ?? 0, payerType === 'patient' ? 0 : cover.coverageAmount]);
      const message = `Together they would cover ${formatMoney(together)} of ${formatMoney(totalAmount)}. Add this payer anyway?`;
      const unknown = 'What others pay of this bill is not loaded yet. Add this payer anyway?';
      await makeSure(
        together > totalAmount
          ? { title: 'More than the bill', message, confirmLabel: 'Add payer' }
          : covered === undefined
            ? { title: 'Other payers are not known', message: unknown, confirmLabel: 'Add payer' }
            : undefined,
      );
      return invoicePayersService.addInvoicePayer(invoice.id, {
        payerType,
        payerName: payerName.trim(),
        policyNumber: policyNumber.trim() || undefined,
        ...cover,
      });
    },
    done: 'Payer added.',
    failed: 'Failed to add payer.',
    reload,
    onDone: onAdded,
  });
  const { field, values, change } = draft;
  const { coverageAmount } = coverageOf(totalAmount, values.coverage, values.mode);
  return (
    <section className="cl-payer cl-add">
      <b>Add a payer</b>
      <InlineForm draft={draft} submit="Add payer" onClose={onClose}>
        <SimpleGrid cols={2} my="sm">
          <Select label="Type" data={PAYER_TYPES.options} allowDeselect={false} {...field('payerType')} />
          <TextInput
            label="Payer name"
            withAsterisk
            placeholder="e.g. NHI / ACC / employer"
            {...field('payerName')}
          />
          <TextInput label="Policy / scheme number" {...field('policyNumber')} />
          <div>
            {values.mode === 'amount' ? (
              <MoneyInput label="Coverage" {...field('coverage')} />
            ) : (
              <NumberField label="Coverage" placeholder="0" unit="%" {...field('coverage')} />
            )}
            <SegmentedControl
              size="xs"
              mt={6}
              aria-label="Coverage as"
              value={values.mode}
              onChange={mode => change({ mode: mode as CoverageMode })}
              data={[
                { value: 'percent', label: '% of bill' },
                { value: 'amount', label: 'amount' },
              ]}
            />
            <Text size="xs" c="dimmed" mt={4}>
              = {formatMoney(coverageAmount)} of {formatMoney(totalAmount)}
            </Text>
          </div>
        </SimpleGrid>
        <Text size="sm" c="dimmed" mb="md">
          A payer can't be changed or removed later.
        </Text>
      </InlineForm>
    </section>
  );
}
