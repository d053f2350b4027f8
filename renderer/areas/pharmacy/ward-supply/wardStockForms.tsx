import { NumberInput, Select, SimpleGrid, Text, TextInput } from '@mantine/core';
import { type ReactNode, useState } from 'react';
import { asText } from '#core/kit/answers';
import { useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { type Problems, useDraft } from '#ui/dialogs/useDraft';
import { pharmacyErrorMessage } from '../services/pharmacyErrors';
import { pharmacyService } from '../services/pharmacyService';
import type { SuppliedWard, WardRecord } from '../services/wardSupplyCalls';
import { StockMedicineSearch } from './StockMedicineSearch';
import type { StockResult } from './stockResults';
import { WardPicker } from './WardPicker';
import { WardStockLineEditor } from './WardStockLineEditor';
import { blankLine, filledLines, linesOfList, linesToIssue, type WardStockFormLine } from './wardSupplyRules';

interface WardFormProps {
  wards: readonly SuppliedWard[];
  onClose: () => void;
}

interface WardStockForm {
  wardId: string;
  lines: WardStockFormLine[];
  requisitionId: string;
}

interface LinesFormProps extends WardFormProps {
  title: string;
  submit: string;
  done: string;
  note?: string;
  layout: 'issue' | 'count' | 'list';
  /** Said when no line says anything. */
  none: string;
  first: WardStockForm;
  send: (form: WardStockForm) => Promise<unknown>;
  /** What else is asked; it may change the form. */
  children?: (form: WardStockForm, change: (changes: Partial<WardStockForm>) => void) => ReactNode;
}

/** The form that most of what the pharmacy writes for a ward has in common. */
function LinesForm(props: LinesFormProps) {
  const { wards, title, submit, done, note, layout, none, first, send, children, onClose } = props;
  // A par level may be missing, which is nought; any other quantity must be given.
  const kept = ({ lines }: WardStockForm) =>
    layout === 'list' ? lines.filter(line => line.of) : filledLines(lines);
  const draft = useDraft({
    first,
    check: (form): Problems<WardStockForm> => ({
      ...(!form.wardId && { wardId: 'Select a ward first.' }),
      ...(kept(form).length === 0 && { lines: none }),
    }),
    save: (form: WardStockForm) =>
      send({ ...form, lines: kept(form) }).catch((error: unknown) => {
        throw new Error(pharmacyErrorMessage(error, 'Something went wrong'));
      }),
    done,
    onDone: onClose,
  });
  const { values, field, change } = draft;
  return (
    <FormDialog title={title} size={780} draft={draft} submit={submit} onClose={onClose}>
      {note && (
        <Text size="sm" c="gray.7" mb="sm">
          {note}
        </Text>
      )}
      <SimpleGrid cols={{ base: 1, xs: 2 }} mb="md">
        <WardPicker wards={wards} {...field('wardId')} />
        {children?.(values, change)}
      </SimpleGrid>
      <WardStockLineEditor
        layout={layout}
        lines={values.lines}
        error={field('lines').error}
        onChange={lines => change({ lines })}
      />
    </FormDialog>
  );
}

const begin = (): WardStockForm => ({ wardId: '', lines: [blankLine()], requisitionId: '' });

/** What a form's line says of its medicine. */
const medicineOf = ({ of }: WardStockFormLine) => ({
  drugCode: of?.drugCode ?? '',
  medicineName: of?.medicineName ?? '',
});

/** The pharmacy writes down what a ward has asked for by telephone. */
export function NewRequisitionModal(props: WardFormProps) {
  const [first] = useState(begin);
  return (
    <LinesForm
      {...props}
      title="New requisition"
      submit="Submit requisition"
      done="Requisition submitted"
      layout="issue"
      none="Add at least one item."
      first={first}
      send={({ wardId, lines }) =>
        pharmacyService.createWardRequisition({
          wardId,
          wardName: props.wards.find(ward => ward.id === wardId)?.name,
          items: lines.map(line => ({ ...medicineOf(line), quantityRequested: Number(line.quantity) })),
        })
      }
    />
  );
}

interface IssueStockModalProps extends WardFormProps {
  /** The requisition to fulfil; without it somebody may choose one, or issue stock that nobody asked for. */
  prefillRequisition?: WardRecord;
}

export function IssueStockModal({ prefillRequisition, ...props }: IssueStockModalProps) {
  const [first] = useState(() =>
    prefillRequisition
      ? {
          wardId: prefillRequisition.wardId,
          lines: linesToIssue(prefillRequisition.items),
          requisitionId: prefillRequisition.id,
        }
      : begin(),
  );
  return (
    <LinesForm
      {...props}
      title={
        prefillRequisition ? `Fulfill ${prefillRequisition.number || 'Requisition'}` : 'Issue stock to ward'
      }
      submit="Issue stock"
      done="Stock issued to the ward"
      note={
        prefillRequisition &&
        'Items pre-filled from requisition. Adjust quantities as needed — pharmacy stock will be checked on submit.'
      }
      layout="issue"
      none="Add at least one item."
      first={first}
      send={({ wardId, lines, requisitionId }) =>
        pharmacyService.issueWardStock({
          wardId,
          ...(requisitionId && { requisitionId }),
          items: lines.map(line => ({
            ...medicineOf(line),
            quantity: Number(line.quantity),
            batchNumber: line.of?.batchNumber ?? '',
            ...(line.requisitionItemId && { requisitionItemId: line.requisitionItemId }),
          })),
        })
      }
    >
      {(form, change) =>
        prefillRequisition ? (
          <TextInput label="Requisition #" readOnly value={prefillRequisition.number} />
        ) : (
          <RequisitionPicker
            wardId={form.wardId}
            value={form.requisitionId}
            onChange={chosen =>
              change({
                requisitionId: chosen?.id ?? '',
                ...(chosen && { lines: linesToIssue(chosen.items) }),
              })
            }
          />
        )
      }
    </LinesForm>
  );
}

interface RequisitionPickerProps {
  wardId: string;
  value: string;
  onChange: (requisition: WardRecord | undefined) => void;
}

/** Offers what the ward still waits for: a number that is typed could be another ward's. */
function RequisitionPicker({ wardId, value, onChange }: RequisitionPickerProps) {
  const open = useLoaded({
    choice: [wardId],
    when: wardId !== '',
    load: async signal => {
      const query = { wardId, status: 'submitted,partially_issued', limit: 50 };
      return (await pharmacyService.getWardRequisitions(query, signal)).rows;
    },
  });
  const rows = open.data ?? [];
  return (
    <Select
      label="Requisition # (optional)"
      placeholder="Leave blank for ad-hoc issue"
      clearable
      disabled={!wardId}
      data={rows.map(row => ({ value: row.id, label: row.number || row.id.slice(0, 8) }))}
      error={open.error && !open.data ? 'The requisitions of this ward could not be loaded.' : undefined}
      value={rows.some(row => row.id === value) ? value : null}
      onChange={id => onChange(rows.find(row => row.id === id))}
    />
  );
}

interface ReturnForm {
  wardId: string;
  medicine: StockResult | null;
  quantity: number | '';
  reason: string;
}

export function WardReturnModal({ wards, onClose }: WardFormProps) {
  const missing = 'Ward, medicine name, and quantity are required.';
  const draft = useDraft({
    first: { wardId: '', medicine: null, quantity: '', reason: '' } as ReturnForm,
    check: ({ wardId, medicine, quantity }): Problems<ReturnForm> => ({
      ...(!wardId && { wardId: 'Select a ward first.' }),
      ...(!medicine && { medicine: 'Search for the medicine and choose it.' }),
      ...(!(Number(quantity) > 0) && { quantity: 'Enter a quantity above 0.' }),
    }),
    wrong: missing,
    save: ({ wardId, medicine, quantity, reason }: ReturnForm) =>
      pharmacyService
        .createWardReturn({
          wardId,
          items: [
            {
              drugCode: medicine?.drugCode ?? '',
              medicineName: medicine?.medicineName ?? '',
              quantity: Number(quantity),
              batchNumber: medicine?.batchNumber ?? '',
              reason: reason.trim(),
            },
          ],
        })
        .catch((error: unknown) => {
          throw new Error(pharmacyErrorMessage(error, 'Something went wrong'));
        }),
    done: 'Ward return recorded',
    onDone: onClose,
  });
  const { values, field, change } = draft;
  return (
    <FormDialog title="Record ward return" draft={draft} submit="Record return" onClose={onClose}>
      <SimpleGrid cols={{ base: 1, xs: 2 }} mb="sm">
        <WardPicker wards={wards} {...field('wardId')} />
        <NumberInput
          label="Quantity"
          withAsterisk
          min={1}
          clampBehavior="none"
          allowDecimal={false}
          {...field('quantity')}
        />
      </SimpleGrid>
      <StockMedicineSearch
        label="Medicine name"
        required
        mb="sm"
        value={values.medicine}
        error={field('medicine').error}
        onChange={medicine => change({ medicine })}
      />
      <SimpleGrid cols={{ base: 1, xs: 2 }} mb="sm">
        <TextInput label="Drug code" readOnly value={asText(values.medicine?.drugCode)} />
        <TextInput label="Batch number" readOnly value={asText(values.medicine?.batchNumber)} />
      </SimpleGrid>
      <TextInput
        label="Reason"
        placeholder="Why is this stock being returned?"
        mb="md"
        {...field('reason')}
      />
    </FormDialog>
  );
}

interface WardStockListModalProps extends WardFormProps {
  /** The list to edit; without it a new one is made. */
  record?: WardRecord;
}

/** What a ward should hold of each medicine, and when it has to be filled up. */
export function WardStockListModal({ record, ...props }: WardStockListModalProps) {
  const isKnown = Boolean(record?.id);
  const [first] = useState<WardStockForm>(() => ({
    wardId: record?.wardId ?? '',
    lines: [...linesOfList(record?.items ?? []), ...(isKnown ? [] : [blankLine()])],
    requisitionId: '',
  }));
  return (
    <LinesForm
      {...props}
      title={isKnown ? 'Edit stock list' : 'New stock list'}
      submit="Save stock list"
      done="Stock list saved"
      note="The par level is what the ward should hold; at the reorder point it should be restocked."
      layout="list"
      none="Add at least one item."
      first={first}
      send={({ wardId, lines }) => {
        const items = lines.map(line => ({
          ...medicineOf(line),
          parLevel: Number(line.quantity),
          reorderPoint: Number(line.reorderPoint),
        }));
        return record?.id
          ? pharmacyService.updateWardStockList(record.id, { wardId, items })
          : pharmacyService.createWardStockList({ wardId, items });
      }}
    />
  );
}

export function WardStockCountModal(props: WardFormProps) {
  const [first] = useState(begin);
  return (
    <LinesForm
      {...props}
      title="New ward stock count"
      submit="Submit count"
      done="Count submitted. What differs is shown with it."
      note="Enter only what is physically counted. Expected quantities are hidden to keep the count blind — variances are reported after submission."
      layout="count"
      none="Add at least one counted item."
      first={first}
      send={({ wardId, lines }) =>
        pharmacyService.createWardStockCount({
          wardId,
          items: lines.map(line => ({ ...medicineOf(line), countedQuantity: Number(line.quantity) })),
        })
      }
    />
  );
}
