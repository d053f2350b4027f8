import { CloseButton, NumberInput, Select, SimpleGrid, Text, Textarea } from '@mantine/core';
import { useState } from 'react';
import { asNumber } from '#core/kit/answers';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { pharmacyErrorMessage } from '../services/pharmacyErrors';
import { pharmacyService } from '../services/pharmacyService';
import type { SuppliedWard } from '../services/wardSupplyCalls';
import type { StockResult } from './stockResults';
import { WardStockSearch } from './WardStockSearch';
import { checkWardLines, type WardSupplyLine, withPicked } from './wardSupplyRules';
import { itemsText, WARD_URGENCIES } from './wardSupplyWords';

export interface WardSupplyModalProps {
  wardData: readonly SuppliedWard[];
  preselectedWardId?: string;
  onClose: () => void;
  onSuccess?: () => void;
}

interface RequestForm {
  wardId: string;
  urgency: string;
  lines: WardSupplyLine[];
  notes: string;
}

export function RequestWardSupplyModal(props: WardSupplyModalProps) {
  const { wardData, preselectedWardId = '', onClose, onSuccess } = props;
  const [first] = useState<RequestForm>({
    wardId: preselectedWardId,
    urgency: 'routine',
    lines: [],
    notes: '',
  });
  const draft = useDraft({
    first,
    check: checkWardLines,
    save: (form: RequestForm) =>
      pharmacyService
        .createWardRequisition({
          wardId: form.wardId,
          wardName: wardData.find(ward => ward.id === form.wardId)?.name,
          urgency: form.urgency,
          submit: true,
          ...(form.notes.trim() && { notes: form.notes.trim() }),
          items: form.lines.map(({ of, quantity }) => ({
            ...(of.medicineId && { medicineId: of.medicineId }),
            ...{ drugCode: of.drugCode, medicineName: of.medicineName, quantityRequested: Number(quantity) },
            ...(of.unit && { unit: of.unit }),
          })),
        })
        .catch((error: unknown) => {
          throw new Error(pharmacyErrorMessage(error, 'The request could not be sent. Please try again.'));
        }),
    done: 'Supplies requested from the pharmacy',
    onDone: () => {
      onSuccess?.();
      onClose();
    },
  });
  const { values, field, change } = draft;
  const add = (picked: StockResult) => change({ lines: withPicked(values.lines, picked, 1) });
  return (
    <FormDialog
      title="Request Ward Supply"
      sub="Search and select medications from pharmacy stock"
      size={720}
      draft={draft}
      submit="Submit Request"
      onClose={onClose}
    >
      <SimpleGrid cols={{ base: 1, xs: 2 }} mb="sm">
        <WardSelect wards={wardData} {...field('wardId')} />
        <Select label="Urgency" allowDeselect={false} data={WARD_URGENCIES.options} {...field('urgency')} />
      </SimpleGrid>
      <WardStockSearch label="Add Medications" onSelect={add} />
      <ChosenLines
        lines={values.lines}
        error={field('lines').error}
        none="Search and select medications from the pharmacy stock above"
        columns={['Medicine', 'Drug Code', 'Quantity']}
        onChange={lines => change({ lines })}
      >
        {({ of }) => (
          <>
            <td>
              {of.medicineName}
              <small>Available: {of.quantity?.toLocaleString('en') ?? '—'}</small>
            </td>
            <td>{of.drugCode || '—'}</td>
          </>
        )}
      </ChosenLines>
      <Textarea
        label="Notes (optional)"
        placeholder="Additional notes for the pharmacy..."
        rows={2}
        mb="xs"
        {...field('notes')}
      />
      <Text size="sm" c="gray.7" mb="sm">
        {itemsText(values.lines.length)} selected
      </Text>
    </FormDialog>
  );
}

interface WardSelectProps {
  wards: readonly SuppliedWard[];
  value: string;
  onChange: (wardId: unknown) => void;
  error?: React.ReactNode;
}

export const WardSelect = ({ wards, value, ...field }: WardSelectProps) => (
  <Select
    label="Ward"
    withAsterisk
    searchable
    placeholder="Select ward..."
    data={wards.map(({ id, name }) => ({ value: id, label: name }))}
    description={
      wards.length === 0
        ? 'No wards found — create wards in Bed Management (Admin dashboard) first.'
        : undefined
    }
    {...field}
    value={value || null}
  />
);

interface ChosenLinesProps {
  lines: readonly WardSupplyLine[];
  error?: React.ReactNode;
  /** Said while nothing is chosen. */
  none: string;
  columns: readonly string[];
  onChange: (lines: WardSupplyLine[]) => void;
  /** The cells before the quantity. */
  children: (line: WardSupplyLine, set: (changes: Partial<WardSupplyLine>) => void) => React.ReactNode;
}

/** The medicines that somebody has put on a list, each with its quantity. */
export function ChosenLines({ lines, error, none, columns, onChange, children }: ChosenLinesProps) {
  return (
    <>
      {error && (
        <Text size="sm" c="red.7" mb="xs">
          {error}
        </Text>
      )}
      {lines.length === 0 ? (
        <p className="ws-none">{none}</p>
      ) : (
        <table className="ws-lines">
          <thead>
            <tr>
              {columns.map(title => (
                <th key={title}>{title}</th>
              ))}
              <th aria-label="Remove" />
            </tr>
          </thead>
          <tbody>
            {lines.map(line => {
              const set = (changes: Partial<WardSupplyLine>) =>
                onChange(lines.map(each => (each === line ? { ...each, ...changes } : each)));
              return (
                <tr key={line.of.key}>
                  {children(line, set)}
                  <td>
                    <NumberInput
                      aria-label={`Quantity of ${line.of.medicineName}`}
                      size="xs"
                      w={90}
                      min={1}
                      allowDecimal={false}
                      hideControls
                      value={line.quantity}
                      onChange={quantity => set({ quantity: asNumber(quantity) ?? '' })}
                    />
                  </td>
                  <td>
                    <CloseButton
                      size="sm"
                      aria-label={`Remove ${line.of.medicineName}`}
                      onClick={() => onChange(lines.filter(each => each !== line))}
                    />
                  </td>
                </tr>
              );
            })}
          </tbody>
        </table>
      )}
    </>
  );
}
