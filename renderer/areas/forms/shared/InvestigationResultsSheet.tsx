/*
 * Shows one patient's investigation results in a table and lets the user add a result that came on
 * paper. The outer component fixes the patient and starts a fresh sheet for each patient and
 * admission; the sheet loads rows, context and form definition together and repeats that load
 * every minute. The paper form takes its labels and required marks from the loaded definition, and
 * after a save it has the sheet's own reload to bring the new row in. Its draft lives as long as
 * the sheet does, not just while the form is visible.
 */
import { Button, Group, Table, Text, Textarea, TextInput } from '@mantine/core';
import { useState } from 'react';
import { idOf } from '#core/kit/answers';
import { ActionError } from '#ui/data/ActionError';
import { useLoaded } from '#ui/data/useLoaded';
import { useDraft } from '#ui/dialogs/useDraft';
import { DateInput } from '#ui/inputs/DateInput';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { clinicalFormsService, FORM_ENTRY_CHANGES, type FormPatient } from '../services/clinicalFormsService';
import type { ClinicalFormDefinition } from '../services/formDefinition';
import { SheetFrame } from './SheetFrame';
import { type InvestigationResultRow, missingSourcesText, resultDay, sourceLabel } from './sheetRules';

export interface InvestigationResultsSheetProps {
  patientId: string;
  admissionId?: string;
  /**
   * Leaves the table as it is but takes away both the add button and the paper form.
   */
  readOnly?: boolean;
}

/**
 * Reading and adding go by this one code, so a result recorded on paper is filed under the same
 * form that the table lists.
 */
const CODE = 'INVESTIGATION_RESULT_SHEET';

async function loadSheet(patient: FormPatient, signal: AbortSignal) {
  // The three requests run side by side. Rows and definition are essential: if either fails, the
  // whole load fails. The context is optional, and its failure becomes null so that the results
  // still show.
  const [entries, context, definition] = await Promise.all([
    clinicalFormsService.listEntries<InvestigationResultRow>(CODE, patient, signal),
    clinicalFormsService.getContext(CODE, patient, signal).catch(() => null),
    clinicalFormsService.getDefinition(CODE, {}, signal),
  ]);
  // Spreading puts rows and meta beside context and definition. The context is not read by the
  // table; it travels on to SheetFrame inside the loaded state.
  return { ...entries, context, definition };
}

/** A patient's results from the laboratory, imaging and elsewhere, with those that came on paper. */
export function InvestigationResultsSheet(props: InvestigationResultsSheetProps) {
  const { patientId, admissionId } = props;
  if (!patientId) return null;
  // Without an admission the key is left out altogether, instead of being passed on as undefined
  // or an empty string.
  const patient = { patientId, ...(admissionId && { admissionId }) };
  // The key joins both ids, so a change of patient or admission mounts a new sheet. Without it, a
  // half-typed paper result would survive the change and could be saved for the wrong patient.
  return <Sheet key={`${patientId} ${admissionId}`} patient={patient} readOnly={props.readOnly ?? false} />;
}

function Sheet({ patient, readOnly }: { patient: FormPatient; readOnly: boolean }) {
  const [isAdding, setIsAdding] = useState(false);
  const sheet = useLoaded({
    choice: [patient.patientId, patient.admissionId],
    load: signal => loadSheet(patient, signal),
    changes: FORM_ENTRY_CHANGES,
    // Others write here too.
    every: 60_000,
  });
  // Only the state with neither data nor error stops here. A first load that failed goes on, so
  // that SheetFrame receives the error along with the sheet.
  if (!sheet.data && !sheet.error) return <p role="status">Loading investigation results…</p>;
  // After a failed first load rows is undefined, not an empty array. The table then draws neither
  // rows nor the "No investigation results" line, so a failure is not mistaken for a patient
  // without results.
  const { rows, meta = {}, definition } = sheet.data ?? {};
  return (
    <SheetFrame
      formCode={CODE}
      patient={patient}
      title="Investigation Results"
      warning={missingSourcesText(meta)}
      from={sheet}
      failed="Could not load investigation results"
    >
      <Table>
        <Table.Thead>
          <Table.Tr>
            <Table.Th w={40}>#</Table.Th>
            <Table.Th w={110}>Date</Table.Th>
            <Table.Th w={120}>Source</Table.Th>
            <Table.Th>Investigation</Table.Th>
            <Table.Th>Result</Table.Th>
          </Table.Tr>
        </Table.Thead>
        <Table.Tbody>
          {rows?.length === 0 && (
            <Table.Tr>
              <Table.Td colSpan={5}>No investigation results for this patient yet.</Table.Td>
            </Table.Tr>
          )}
          {rows?.map((row, place) => (
            <Table.Tr key={row.entryId ?? row.sourceRefId ?? (idOf(row) || place)}>
              <Table.Td>{row.rowNumber}</Table.Td>
              <Table.Td>{resultDay(row.resultDate)}</Table.Td>
              <Table.Td>{sourceLabel(row.source ?? (row._isLocal ? 'manual' : ''))}</Table.Td>
              <Table.Td>{row.investigationName}</Table.Td>
              <Table.Td>
                {row.resultSummary}
                {row.attachmentDocumentId && ' · report attached'} <SyncPendingBadge item={row} />
              </Table.Td>
            </Table.Tr>
          ))}
        </Table.Tbody>
      </Table>
      {!readOnly && !isAdding && (
        <Button variant="default" size="xs" mt="sm" onClick={() => setIsAdding(true)}>
          + Add a result received on paper
        </Button>
      )}
      {!readOnly && (
        <PaperResult
          patient={patient}
          definition={definition}
          isOpen={isAdding}
          onClose={() => setIsAdding(false)}
          reload={sheet.reload}
        />
      )}
    </SheetFrame>
  );
}

/** The form's columns, and how they are sent. */
const FIELDS = {
  resultDate: { code: 'result_date', label: 'Date' },
  investigationName: { code: 'investigation_name', label: 'Investigation' },
  resultSummary: { code: 'result_summary', label: 'Result' },
} as const;
type PaperField = keyof typeof FIELDS;
/**
 * Object.keys is typed as plain strings, hence the cast. Checking, sending and the blank test all
 * walk this list, so a field added to FIELDS also needs its starting value and its input below.
 */
const NAMES = Object.keys(FIELDS) as PaperField[];

interface PaperResultProps {
  patient: FormPatient;
  definition?: ClinicalFormDefinition;
  /** Closed it keeps what was typed. */
  isOpen: boolean;
  onClose: () => void;
  reload: () => Promise<void>;
}

function PaperResult({ patient, definition, isOpen, onClose, reload }: PaperResultProps) {
  // Finds the field in the definition by its code. While the definition is absent, or has no such
  // field, the label falls back to the one in FIELDS and the field counts as optional; only an
  // explicit true makes it required.
  const fieldOf = (name: PaperField) => {
    const own = definition?.fields.find(({ code }) => code === FIELDS[name].code);
    return { label: own?.label ?? FIELDS[name].label, required: own?.required === true };
  };
  const draft = useDraft({
    first: { resultDate: '', investigationName: '', resultSummary: '' },
    check: form => {
      // Spaces alone do not satisfy a required field, since the value is trimmed before the test.
      // The result maps each missing field to its message and is empty when nothing is missing.
      const missing = NAMES.filter(name => fieldOf(name).required && !form[name].trim());
      return Object.fromEntries(missing.map(name => [name, `${fieldOf(name).label} is required`]));
    },
    save: form => {
      // Blank fields are dropped and the rest trimmed. With " Chest X-ray " as the investigation
      // and nothing else, only investigationName: "Chest X-ray" is sent beside the patient's ids.
      const given = NAMES.filter(name => form[name].trim()).map(name => [name, form[name].trim()]);
      // Matters when the definition requires nothing: the check then passes an empty form, and
      // this keeps an entry without content from being filed.
      if (given.length === 0)
        throw new Error(
          'Record something about the result — a date, the investigation, or the result itself.',
        );
      return clinicalFormsService.addEntry(CODE, { ...patient, ...Object.fromEntries(given) });
    },
    failed: 'Could not record the result',
    reload: { reload },
    onDone: () => {
      // The component stays mounted while closed, so the fields must be emptied here; otherwise
      // the next opening would offer the result that was just saved. Cancel skips this and keeps
      // what was typed.
      draft.change({ resultDate: '', investigationName: '', resultSummary: '' });
      onClose();
    },
  });
  // Has to come after useDraft: hooks must run on every render, and this is also what keeps the
  // draft while the form is hidden.
  if (!isOpen) return null;
  // Disables the submit button until some field holds more than spaces.
  const isBlank = NAMES.every(name => !draft.values[name].trim());
  return (
    <form
      className="cs-form"
      onSubmit={draft.submit}
      noValidate
      aria-label="Result received on paper"
      // What is typed during a save would not be in it, and gone afterwards.
      inert={draft.busy}
    >
      <Text fw={600}>Result received on paper</Text>
      <Text size="sm" c="dimmed">
        Fill in what you have. Anything you cannot complete can be left blank and added later.
      </Text>
      <ActionError of={draft} />
      <DateInput {...fieldOf('resultDate')} {...draft.field('resultDate')} w={200} />
      <TextInput {...fieldOf('investigationName')} {...draft.field('investigationName')} />
      <Textarea rows={2} {...fieldOf('resultSummary')} {...draft.field('resultSummary')} />
      <Group justify="flex-end">
        <Button variant="default" onClick={onClose} disabled={draft.busy}>
          Cancel
        </Button>
        <Button type="submit" disabled={isBlank || draft.busy}>
          {draft.busy ? 'Saving…' : 'Add result'}
        </Button>
      </Group>
    </form>
  );
}
