/*
 * Picks the input for one question and, for a question of type "grid", edits its answer as a list
 * of rows. Each edit builds a new list and hands it to onChange under the question's code; the
 * next value comes back through the props.
 */
import { useMemo } from 'react';
import type { FormRow } from '../services/formDefinition';
import { validateRows } from '../services/formRules';
import { FormRowsGrid } from './form/FormRowsGrid';
import { fieldLabel } from './form/formLayout';
import { PlainFormField } from './form/PlainFormField';
import type { FormInputProps } from './formTypes';

const asRows = (value: unknown): readonly FormRow[] => (Array.isArray(value) ? value : []);

/** The input of one question of a form, by its type. It keeps no answer: every change goes to `onChange`. */
export function ClinicalFormField(props: FormInputProps) {
  // Only grids need row handling, so the hook sits in GridField and other types skip it.
  return props.field.type === 'grid' ? <GridField {...props} /> : <PlainFormField {...props} />;
}

function GridField({ field, value, error, disabled, onChange }: FormInputProps) {
  const { code, columns = [], required, helpText } = field;
  const rows = asRows(value);
  // Cells are checked only once the question itself has an error; until then none is marked.
  const wrong = useMemo(() => (error ? validateRows(columns, rows) : {}), [error, columns, rows]);
  const answer = (next: readonly FormRow[]) => onChange(code, next);
  // Merges into the row at that place, so its other columns and its _key survive.
  const patch = (place: number, answers: FormRow) =>
    answer(rows.map((row, at) => (at === place ? { ...row, ...answers } : row)));
  return (
    <fieldset className="cf-choice" id={`cf-${code}`} aria-invalid={error ? true : undefined}>
      <legend>
        {fieldLabel(field)}
        {required && <i aria-hidden="true"> *</i>}
      </legend>
      <FormRowsGrid
        id={code}
        fields={columns}
        rows={rows}
        errors={wrong}
        disabled={disabled}
        onChange={(place, column, next) => patch(place, { [column]: next })}
        onPatchRow={patch}
        onAddRow={() => answer([...rows, { _key: `row-${Date.now()}-${rows.length}` }])}
        onRemoveRow={place => answer(rows.filter((_, at) => at !== place))}
      />
      {helpText && <p className="cf-help">{helpText}</p>}
      {error && <p className="cf-error">{error}</p>}
    </fieldset>
  );
}
