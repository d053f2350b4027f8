/*
 * Lists the guideline rows and lets a user search, add, edit, remove and import them. The search
 * text drives one load, and removing, importing and saving are all given that load to refresh, so
 * the table follows what the server holds. Small pieces of state decide what lies over the table:
 * the edited row opens the editor, the removed row opens the confirmation, and the outcome shows
 * what became of an import. The editor works on plain text for each field and turns a row into
 * that form when it opens.
 */
import { Alert, Button, FileButton, Select, SimpleGrid, Text, Textarea, TextInput } from '@mantine/core';
import { useDebouncedValue } from '@mantine/hooks';
import { IconFileUpload } from '@tabler/icons-react';
import { useState } from 'react';
import { asNumber, asText, idOf } from '#core/kit/answers';
import { apiErrorMessage } from '#core/kit/errors';
import { choicesOf } from '#core/kit/words';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { DeleteConfirmModal } from '#ui/dialogs/DeleteConfirmModal';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { type Problems, useDraft } from '#ui/dialogs/useDraft';
import { fileText } from '#ui/files/fileText';
import { SaveFileButton } from '#ui/files/SaveFileButton';
import { saveFile } from '#ui/files/saveFile';
import { NumberField } from '#ui/inputs/NumberField';
import { PageCard } from '#ui/page/PageCard';
import { SearchBox, Toolbar } from '#ui/page/Toolbar';
import { twoLines } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import {
  MOST_GUIDELINES,
  medicineIndicationsService,
  type TreatmentGuidelineRow,
} from '../../services/medicineIndicationsService';
import {
  formatAgeRange,
  formatGuidelineDose,
  formatGuidelineFrequency,
  GUIDELINE_DOSE_UNITS,
  GUIDELINE_FREQUENCY_LABELS,
  GUIDELINE_ROUTES,
  parseTreatmentGuidelineCsv,
  plainNumber,
  TREATMENT_GUIDELINE_COLUMNS,
  treatmentGuidelineTemplateCsv,
} from './doseRules';

type Row = TreatmentGuidelineRow;

/**
 * A line other than 2, or none at all, reads "1st". The editor follows the same rule in editorOf,
 * so table and form agree; change them together.
 */
const columns: Column<Row>[] = [
  {
    id: 'medicine',
    title: 'Medicine, source',
    value: row => row.genericName,
    cell: twoLines(
      row => <b>{row.genericName}</b>,
      row => row.source,
    ),
    width: 320,
  },
  { id: 'code', title: 'ICD-10', value: row => row.icdCode, width: 90 },
  { id: 'line', title: 'Line', value: row => (Number(row.line) === 2 ? '2nd' : '1st'), width: 70 },
  { id: 'age', title: 'Age', value: formatAgeRange, width: 110 },
  { id: 'dose', title: 'Dose', value: formatGuidelineDose, whole: true },
  { id: 'frequency', title: 'Frequency', value: row => formatGuidelineFrequency(row.frequency) },
  { id: 'route', title: 'Route', value: row => row.route, width: 100 },
  { id: 'days', title: 'Days', value: row => asNumber(row.durationDays), width: 70 },
];

/**
 * What the alert above the table says: a headline, and one line for each row the server turned
 * down.
 */
interface ImportOutcome {
  text: string;
  /**
   * True for a sheet refused as a whole and for one imported in part. The alert is then yellow
   * instead of green.
   */
  isWrong: boolean;
  lines: string[];
}

/** Medicines by diagnosis, with their doses: what New Visit suggests comes from here. */
export function TreatmentGuidelinesTab() {
  const [typed, setTyped] = useState('');
  // Trimmed and held back until typing has paused for 300 ms, so "R50" typed quickly leads to one
  // load, not three.
  const [search] = useDebouncedValue(typed.trim(), 300);
  // Undefined keeps the editor closed, an empty object opens it for a new row, and a loaded row
  // opens it for a change.
  const [edited, setEdited] = useState<Row>();
  const [removed, setRemoved] = useState<Row>();
  const [outcome, setOutcome] = useState<ImportOutcome>();
  // Serves only as the key of the file button; see where it is counted up.
  const [chosenFiles, setChosenFiles] = useState(0);
  const rows = useLoaded({
    view: [search],
    // The signal goes along so that a load can be aborted once a newer search has replaced it.
    load: signal => medicineIndicationsService.getMedicineIndications(search, signal),
    changes: ['medicine-indications'],
  });
  const template = useAction(
    () => saveFile({ name: 'treatment_guidelines_template.csv', content: treatmentGuidelineTemplateCsv() }),
    { done: false },
  );
  const remove = useAction((row: Row) => medicineIndicationsService.deleteMedicineIndication(idOf(row)), {
    reload: rows,
    done: 'Guideline row removed',
    failed: 'The row could not be removed.',
  });
  // Failures are caught inside and shown through the outcome, so this action needs no ActionError
  // in the page, unlike the template and the removal. The rows are handed over for reloading
  // because even a partly refused sheet may have changed some of them.
  const importing = useAction(
    async (file: File) => {
      // For a file of which nothing was taken, so there are no row lines to show.
      const refuse = (why: string) =>
        setOutcome({ text: `${file.name} was not imported: ${why}`, isWrong: true, lines: [] });
      try {
        // A read failure gets a wording of its own here and is then caught below, where it ends in
        // the same refusal as a failed request.
        const text = await fileText(file).catch(() => {
          throw new Error('The file could not be read.');
        });
        const sheet = parseTreatmentGuidelineCsv(text);
        // Nothing is sent when the sheet itself is unusable. A file with only the headings Drug
        // and Dose, for example, stops here because it has no column for the ICD-10 code.
        if (sheet.error) return refuse(sheet.error);
        const result = await medicineIndicationsService.importMedicineIndications(sheet.rows);
        // The server may take some rows and turn down others. With 3 created, 2 updated and 1
        // error the headline reads "3 added, 2 updated, 1 skipped", the alert is yellow, and one
        // line names the row and its errors joined by semicolons.
        const { created, updated, errors } = result;
        setOutcome({
          text: `Imported ${file.name}: ${created} added, ${updated} updated, ${errors.length} skipped`,
          isWrong: errors.length > 0,
          lines: errors.map(each => `Row ${each.row}: ${each.errors.join('; ')}`),
        });
      } catch (error) {
        refuse(apiErrorMessage(error, 'the server did not answer.'));
      }
    },
    { reload: rows, done: false },
  );

  return (
    <>
      <Text size="sm" c="gray.7" mb="md">
        New Visit suggests medicines for a confirmed diagnosis from these rows, checks each one against the
        patient, and doses it for the patient's weight where a dose per kg is given. Load them from the
        national Standard Treatment Guidelines; every ICD-10 code must be in the diagnosis catalogue.
      </Text>
      {outcome && (
        <Alert
          role="status"
          color={outcome.isWrong ? 'yellow' : 'green'}
          mb="md"
          withCloseButton
          closeButtonLabel="Close message"
          onClose={() => setOutcome(undefined)}
        >
          {outcome.text}
          {outcome.lines.map(line => (
            <div key={line}>{line}</div>
          ))}
        </Alert>
      )}
      <ActionError of={template} />
      <ActionError of={remove} />
      <PageCard flush>
        <Toolbar
          right={
            <>
              <SaveFileButton of={template} variant="subtle">
                Download template
              </SaveFileButton>
              <FileButton
                key={chosenFiles}
                accept=".csv"
                disabled={importing.busy}
                onChange={file => {
                  // A new key makes React build the button and its file input afresh. Without it a
                  // browser reports no change when the same file is picked again, as happens after
                  // correcting a refused sheet.
                  setChosenFiles(count => count + 1);
                  if (file) void importing.run(file);
                }}
              >
                {button => (
                  <Button
                    {...button}
                    variant="default"
                    leftSection={<IconFileUpload size={16} />}
                    loading={importing.busy}
                  >
                    Import guideline sheet
                  </Button>
                )}
              </FileButton>
              <Button onClick={() => setEdited({})}>+ Add row</Button>
            </>
          }
        >
          <SearchBox value={typed} onChange={setTyped} placeholder="Search medicine or ICD-10 code" />
        </Toolbar>
        <Loaded
          from={rows}
          failed="The treatment guidelines could not be loaded."
          empty="No treatment guidelines yet. Import the guideline sheet or add a row."
        >
          {all => (
            <>
              <DataTable
                label="Treatment guidelines"
                rows={all}
                columns={columns}
                next={row => ({ label: 'Edit', onClick: () => setEdited(row) })}
                actions={row => [{ label: 'Remove', danger: true, onClick: () => setRemoved(row) }]}
              />
              {all.length >= MOST_GUIDELINES && (
                <Text size="sm" c="gray.7" p="md">
                  Only the first {MOST_GUIDELINES} rows are shown. Search for the others.
                </Text>
              )}
            </>
          )}
        </Loaded>
      </PageCard>
      {edited && <GuidelineEditor row={edited} reload={rows} onClose={() => setEdited(undefined)} />}
      <DeleteConfirmModal
        isOpen={removed !== undefined}
        itemType="guideline row"
        message={`${removed?.genericName} will no longer be suggested for ${removed?.icdCode}.`}
        confirmLabel="Yes, Remove"
        onConfirm={() => {
          // The confirmation closes at once, and a failure shows above the table. The next line
          // can still use the row, because setting the state does not alter the value this render
          // holds.
          setRemoved(undefined);
          return remove.run(removed!);
        }}
        onCancel={() => setRemoved(undefined)}
      />
    </>
  );
}

/**
 * The fields come from the column list, so a column added there is part of this type and of
 * editorOf at once. It still needs an input in GuidelineEditor to be seen.
 */
type Editor = Record<(typeof TREATMENT_GUIDELINE_COLUMNS)[number]['field'], string>;

/** Every field as text, numbers in their plain form. */
const editorOf = (row: Row): Editor => {
  const texts = TREATMENT_GUIDELINE_COLUMNS.map(({ field }) => [field, plainNumber(row[field])]);
  // Line is written last to replace the copied value: the select knows only "1" and "2", and a new
  // row without a line starts as "1".
  return { ...Object.fromEntries(texts), line: Number(row.line) === 2 ? '2' : '1' } as Editor;
};

/**
 * Puts the dose fields into one phrase and drops the empty ones. Dose 500, 15 per kg and a maximum
 * of 1000 in mg give "500 mg, 15 mg per kg, at most 1000 mg".
 */
const doseTextOf = ({ dose, dosePerKg, maxDose, doseUnit }: Editor): string =>
  [
    dose && `${dose} ${doseUnit}`,
    dosePerKg && `${dosePerKg} ${doseUnit} per kg`,
    maxDose && `at most ${maxDose} ${doseUnit}`,
  ]
    .filter(Boolean)
    .join(', ');

/**
 * An empty field passes, as it means no limit on that side. Otherwise 0 and 130 are still
 * accepted, while 131 or text that is no number is not.
 */
const isAge = (text: string) => {
  const years = asNumber(text);
  return text.trim() === '' || (years !== undefined && years >= 0 && years <= 130);
};

/**
 * Each part adds its key only when something is wrong, since spreading false or an empty string
 * adds nothing; a sound form gives an empty object. A dose per kg of 15 without a unit, for
 * instance, yields a problem on doseUnit alone.
 */
const checkGuideline = ({ minAgeYears, maxAgeYears, ...row }: Editor): Problems<Editor> => ({
  // Suggested without its unit, a dose would be prescribed in milligrams.
  ...((row.dose || row.dosePerKg) && !row.doseUnit && { doseUnit: 'Choose the unit of the dose.' }),
  ...(!isAge(minAgeYears) && { minAgeYears: 'Min age must be from 0 to 130 years.' }),
  ...(!isAge(maxAgeYears) && { maxAgeYears: 'Max age must be from 0 to 130 years.' }),
});

/**
 * The selects built from this do not allow deselecting, so the leading entry with the empty value
 * is the way to clear a choice.
 */
const optionsOf = (codes: readonly string[], empty: string) => [
  { value: '', label: empty },
  ...codes.map(value => ({ value, label: value })),
];

interface GuidelineEditorProps {
  row: Row;
  /**
   * Anything with a reload method will do; the tab passes its loaded rows.
   */
  reload: { reload: () => Promise<void> };
  onClose: () => void;
}

/**
 * The id decides between the two uses. A row with an id is updated and can be read again while the
 * form is open; one without is created, and there is nothing to read again.
 */
function GuidelineEditor({ row, reload, onClose }: GuidelineEditorProps) {
  const id = idOf(row);
  const draft = useDraft({
    first: editorOf(row),
    check: checkGuideline,
    save: (form: Editor) =>
      id
        ? medicineIndicationsService.updateMedicineIndication(id, form)
        : medicineIndicationsService.createMedicineIndication(form),
    meanwhile: id
      ? {
          // The service searches by text, so this asks for the name the row had when the editor
          // opened and picks the row by id, as one medicine may have several rows. The answer goes
          // through editorOf to have the same text form as the draft, and is undefined if the row
          // is not among those found.
          read: async () => {
            const rows = await medicineIndicationsService.getMedicineIndications(asText(row.genericName));
            const now = rows.find(each => idOf(each) === id);
            return now && editorOf(now);
          },
          parts: [
            { label: 'Dose', fields: ['dose', 'dosePerKg', 'maxDose', 'doseUnit'], text: doseTextOf },
            { label: 'Line', fields: ['line'] },
          ],
        }
      : undefined,
    reload,
    done: id ? 'Guideline row saved' : 'Guideline row added',
    failed: 'The row could not be saved.',
    onDone: onClose,
  });
  const { field } = draft;
  // Builds a number input for a form that holds text: the value is turned into text on its way
  // back into the draft, and the other props of the field pass through unchanged.
  const number = (name: keyof Editor, label: string, placeholder: string) => {
    const { onChange, ...props } = field(name);
    return (
      <NumberField
        {...props}
        label={label}
        placeholder={placeholder}
        min={0}
        onChange={value => onChange(asText(value))}
      />
    );
  };
  // The units offered include the one the row already has, so a unit outside the usual list still
  // shows and is not lost. The set keeps "mg" from appearing twice, and the filter drops the empty
  // unit of a new row, because optionsOf adds an empty entry itself.
  return (
    <FormDialog
      title={id ? 'Edit guideline row' : 'Add guideline row'}
      size={680}
      draft={draft}
      submit="Save"
      onClose={onClose}
    >
      <SimpleGrid cols={{ base: 1, xs: 2 }} mb="md">
        <TextInput
          label="Medicine (generic name)"
          withAsterisk
          placeholder="e.g. Paracetamol"
          {...field('genericName')}
        />
        <TextInput label="ICD-10 code" withAsterisk placeholder="e.g. R50 or R50.9" {...field('icdCode')} />
        <Select
          label="Line"
          allowDeselect={false}
          data={[
            { value: '1', label: 'First line' },
            { value: '2', label: 'Second line' },
          ]}
          {...field('line')}
        />
        <span />
        {number('minAgeYears', 'Min age (years)', 'Any')}
        {number('maxAgeYears', 'Max age (years)', 'Any')}
        {number('dose', 'Dose', 'Fixed dose')}
        {number('dosePerKg', 'Dose per kg', 'For weight-based dosing')}
        {number('maxDose', 'Max dose', 'Cap for per-kg dose')}
        <Select
          label="Dose unit"
          allowDeselect={false}
          data={optionsOf([...new Set([...GUIDELINE_DOSE_UNITS, asText(row.doseUnit)])].filter(Boolean), '—')}
          {...field('doseUnit')}
        />
        <Select
          label="Frequency"
          allowDeselect={false}
          data={[{ value: '', label: 'Doctor decides' }, ...choicesOf(GUIDELINE_FREQUENCY_LABELS)]}
          {...field('frequency')}
        />
        <Select
          label="Route"
          allowDeselect={false}
          data={optionsOf(GUIDELINE_ROUTES, 'Doctor decides')}
          {...field('route')}
        />
        {number('durationDays', 'Duration (days)', 'Doctor decides')}
        <TextInput label="Source" placeholder="e.g. National STG 2012, p. 45" {...field('source')} />
      </SimpleGrid>
      <Textarea label="Notes" autosize minRows={2} mb="md" {...field('notes')} />
    </FormDialog>
  );
}
