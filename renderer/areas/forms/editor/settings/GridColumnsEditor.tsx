/*
 * Edits the columns of a table question: name, type, whether an answer is required, order, and the
 * choices of choice columns. Each edit has a formDraft helper build a changed copy of the whole
 * field, which goes to onChange. Columns are addressed by their place, but matched by code with
 * the published table to find those whose type is fixed.
 */
import { Button, Checkbox, Select, TextInput } from '@mantine/core';
import { IconPlus } from '@tabler/icons-react';
import { fieldTypeName, GRID_COLUMN_TYPES } from '../../services/builderWords';
import type { FormField } from '../../services/formDefinition';
import {
  addGridColumn,
  isChoiceField,
  moveGridColumn,
  removeGridColumn,
  updateGridColumn,
} from '../../services/formDraft';
import { ChoiceListEditor, RowButtons } from './ChoiceListEditor';

interface GridColumnsEditorProps {
  field: FormField;
  /** The table with every column that was ever published: their codes and types stay. */
  published?: FormField;
  /**
   * Receives the whole field, not a patch; the settings panel takes only the columns from it.
   */
  onChange: (field: FormField) => void;
}

export function GridColumnsEditor({ field, published, onChange }: GridColumnsEditorProps) {
  // A table without columns yet draws just the button that adds one.
  const { columns = [] } = field;
  // With nothing published the map is empty, so no column is locked.
  const former = new Map(published?.columns?.map(column => [column.code, column]));
  // Includes the codes of published columns that have since been removed. Adding and changing both
  // get the list, as a former code still belongs to the old column.
  const retiredCodes = [...former.keys()];
  // The one way for changes within a column. Moving, removing and adding call their own helpers.
  const change = (place: number, patch: Partial<FormField>) => {
    // Judged by the code before the patch is applied. The place comes from drawing these same
    // columns, so there is a column at it.
    const locked = former.has(columns[place]!.code);
    onChange(updateGridColumn(field, place, patch, { locked, retiredCodes }));
  };
  return (
    <div className="fe-choices">
      {columns.map((column, place) => {
        // A column may have a type that is not offered for new ones. It is added so that the
        // select can show it, and the set drops it where it is already listed.
        const types = [...new Set([...GRID_COLUMN_TYPES, column.type])];
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: codes follow what is typed, and would lose the focus
          <div key={place} className="fe-column">
            <div className="fe-choice" data-wide>
              <TextInput
                size="xs"
                aria-label={`Column ${place + 1} name`}
                value={column.label}
                onChange={event => change(place, { label: event.currentTarget.value })}
              />
              <Select
                size="xs"
                aria-label={`Column ${place + 1} type`}
                allowDeselect={false}
                disabled={former.has(column.code)}
                data={types.map(type => ({ value: type, label: fieldTypeName(type) }))}
                value={column.type}
                onChange={type => type && change(place, { type })}
              />
              <RowButtons
                place={place}
                count={columns.length}
                what={`column ${place + 1}`}
                onMove={to => onChange(moveGridColumn(field, place, to))}
                onRemove={() => onChange(removeGridColumn(field, place))}
              />
            </div>
            <div className="fe-column-more">
              <Checkbox
                size="xs"
                label="Req."
                aria-label={`Column ${place + 1} is required`}
                title="Required in every row"
                checked={column.required === true}
                onChange={event => change(place, { required: event.currentTarget.checked })}
              />
              <small>code: {column.code}</small>
            </div>
            {isChoiceField(column) && (
              <ChoiceListEditor
                field={column}
                compact
                published={former.get(column.code)}
                onChange={({ options }) => change(place, { options })}
              />
            )}
          </div>
        );
      })}
      <Button
        size="compact-xs"
        variant="subtle"
        leftSection={<IconPlus size={13} />}
        onClick={() => onChange(addGridColumn(field, { retiredCodes }))}
      >
        Add column
      </Button>
    </div>
  );
}
