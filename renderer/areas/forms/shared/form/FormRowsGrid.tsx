import { Button, Table } from '@mantine/core';
import type { FormAnswers, FormField, FormRow } from '../../services/formDefinition';
import { answerOf, isFieldVisible } from '../../services/formRules';
import { fieldLabel } from './formLayout';
import { PlainFormField } from './PlainFormField';
import './forms.css';

export interface FormRowsGridProps {
  /** What is asked once a row. */
  fields: readonly FormField[];
  rows: readonly FormRow[];
  disabled?: boolean;
  /** By the row's place, then by the column's code. */
  errors?: Readonly<Record<number, Readonly<Record<string, string>>>>;
  /** Tells the inputs of several tables apart. */
  id?: string;
  onChange: (row: number, code: string, answer: unknown) => void;
  onPatchRow?: (row: number, answers: FormAnswers) => void;
  onAddRow?: () => void;
  onRemoveRow?: (row: number) => void;
}

/** A table of rows to fill in: observations, medicines given, who was told. */
export function FormRowsGrid(props: FormRowsGridProps) {
  const {
    rows,
    disabled = false,
    errors = {},
    id = 'rows',
    onChange,
    onPatchRow,
    onAddRow,
    onRemoveRow,
  } = props;
  const columns = props.fields.filter(({ type }) => type !== 'safety_note');
  return (
    <div className="cf-grid">
      <Table verticalSpacing={6} horizontalSpacing={6}>
        <Table.Thead>
          <Table.Tr>
            <Table.Th w={32}>#</Table.Th>
            {columns.map(column => (
              <Table.Th key={column.code}>
                {fieldLabel(column)}
                {column.required && '*'}
              </Table.Th>
            ))}
            {onRemoveRow && <Table.Th w={88} aria-label="Actions" />}
          </Table.Tr>
        </Table.Thead>
        <Table.Tbody>
          {rows.length === 0 && (
            <Table.Tr>
              <Table.Td colSpan={columns.length + (onRemoveRow ? 2 : 1)} c="dimmed">
                No observations recorded yet.
              </Table.Td>
            </Table.Tr>
          )}
          {rows.map((row, place) => (
            <Table.Tr key={row._key ?? place}>
              <Table.Td>{place + 1}</Table.Td>
              {columns.map(column => (
                <Table.Td key={column.code}>
                  {isFieldVisible(column, row) && (
                    <PlainFormField
                      field={column}
                      id={`cf-${id}-${place}-${column.code}`}
                      inRow
                      value={answerOf(row, column.code)}
                      error={errors[place]?.[column.code]}
                      disabled={disabled || row._saved}
                      onChange={(code, answer) => onChange(place, code, answer)}
                      onPatch={onPatchRow && (answers => onPatchRow(place, answers))}
                    />
                  )}
                </Table.Td>
              ))}
              {onRemoveRow && (
                <Table.Td>
                  {!row._saved && (
                    <Button
                      variant="subtle"
                      color="gray"
                      size="xs"
                      disabled={disabled}
                      aria-label={`Remove row ${place + 1}`}
                      onClick={() => onRemoveRow(place)}
                    >
                      Remove
                    </Button>
                  )}
                </Table.Td>
              )}
            </Table.Tr>
          ))}
        </Table.Tbody>
      </Table>
      {onAddRow && (
        <Button variant="default" size="xs" mt={8} disabled={disabled} onClick={onAddRow}>
          + Add observation
        </Button>
      )}
    </div>
  );
}
