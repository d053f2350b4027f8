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
  /** Its code is published: those of its columns stay too. */
  locked: boolean;
  onChange: (field: FormField) => void;
}

export function GridColumnsEditor({ field, locked, onChange }: GridColumnsEditorProps) {
  const { columns = [] } = field;
  const change = (place: number, patch: Partial<FormField>) =>
    onChange(updateGridColumn(field, place, patch, { locked }));
  return (
    <div className="fe-choices">
      {columns.map((column, place) => {
        const types = [...new Set([...GRID_COLUMN_TYPES, column.type])];
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: codes follow what is typed, and would lose the focus
          <div key={place} className="fe-column">
            <div className="fe-choice">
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
        onClick={() => onChange(addGridColumn(field))}
      >
        Add column
      </Button>
    </div>
  );
}
