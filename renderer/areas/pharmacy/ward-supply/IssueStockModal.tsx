/*
 * Issues stock to a ward, either for a given requisition or for one that is picked in the form, or
 * for none. The shared ward form does the editing and sending; this code gives it the first
 * values, the field for the requisition and the way to turn a form into a call. Lines of a
 * requisition are made by linesToIssue at the start, when one is picked and when the requisition
 * is read again, so that the three can be compared.
 */
import { Select, Text, TextInput } from '@mantine/core';
import { useState } from 'react';
import { useLoaded } from '#ui/data/useLoaded';
import { pharmacyService } from '../services/pharmacyService';
import type { WardRecord } from '../services/wardSupplyCalls';
import { emptyWardForm, medicineOf, type WardFormProps, WardLinesForm } from './WardLinesForm';
import { issuedText, linesToIssue } from './wardSupplyRules';
import { OPEN_REQUISITIONS } from './wardSupplyWords';

interface IssueStockModalProps extends WardFormProps {
  /** The requisition to fulfil; without it somebody may choose one, or issue stock that nobody asked for. */
  prefillRequisition?: WardRecord;
}

export function IssueStockModal({ prefillRequisition, ...props }: IssueStockModalProps) {
  // Worked out once, at the first drawing. A requisition object that comes later with newer items
  // does not overwrite what somebody has typed; such news has to come through meanwhile.
  const [first] = useState(() =>
    prefillRequisition
      ? {
          wardId: prefillRequisition.wardId,
          lines: linesToIssue(prefillRequisition.items),
          requisitionId: prefillRequisition.id,
        }
      : emptyWardForm(),
  );
  // When sending, an empty requisitionId or requisitionItemId is left out of the call and not sent
  // as an empty string, while a missing batch number does go out as ''. Picking a requisition
  // replaces the lines already in the form; clearing the picker empties requisitionId and leaves
  // the lines.
  return (
    <WardLinesForm
      {...props}
      title={
        prefillRequisition ? `Fulfill ${prefillRequisition.number || 'Requisition'}` : 'Issue stock to ward'
      }
      submit="Issue stock"
      done="Stock issued to the ward"
      note={
        prefillRequisition && (
          <>
            Items pre-filled from requisition. Adjust quantities as needed — pharmacy stock will be checked on
            submit.
            {prefillRequisition.notes && (
              <Text component="span" display="block" size="sm" fw={600} c="dark" mt="xs">
                The ward writes: {prefillRequisition.notes}
              </Text>
            )}
          </>
        )
      }
      layout="issue"
      // A colleague may issue part of it while the form is open.
      meanwhile={
        prefillRequisition && {
          read: async () => {
            const { wardId, id } = prefillRequisition;
            // No status is asked for, so the requisition can be found even after its status has
            // changed. It is looked for among at most 100 rows of the ward.
            const { rows } = await pharmacyService.getWardRequisitions({ wardId, limit: 100 });
            const now = rows.find(row => row.id === id);
            // Undefined when the requisition is not among the rows. Otherwise it has the same
            // fields as the first values, with the lines worked out anew from the present items.
            return now && { wardId, lines: linesToIssue(now.items), requisitionId: id };
          },
          parts: [{ label: 'To be issued', fields: ['lines'], text: ({ lines }) => issuedText(lines) }],
        }
      }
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
    </WardLinesForm>
  );
}

interface RequisitionPickerProps {
  wardId: string;
  value: string;
  /**
   * Gets undefined when the choice is cleared, since no row has the id null.
   */
  onChange: (requisition: WardRecord | undefined) => void;
}

/** Offers what the ward still waits for: a number that is typed could be another ward's. */
function RequisitionPicker({ wardId, value, onChange }: RequisitionPickerProps) {
  // The ward is part of the choice, so another ward means another list, and nothing is asked for
  // until a ward is set.
  const open = useLoaded({
    choice: [wardId],
    when: wardId !== '',
    load: async signal => {
      const query = { wardId, status: OPEN_REQUISITIONS, limit: 50 };
      return (await pharmacyService.getWardRequisitions(query, signal)).rows;
    },
  });
  // An empty list stands in until the answer is there. The picker shows a value that is among
  // these rows and null otherwise, so a requisition of the former ward is not shown as chosen
  // under the next one.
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
