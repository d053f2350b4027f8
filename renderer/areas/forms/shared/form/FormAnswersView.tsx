import { Table, Text } from '@mantine/core';
import { useContext } from 'react';
import { answerAlarm } from '#core/clinical/pregnancy';
import { answerText, savedAnswerText } from '../../services/answerText';
import type { FormAnswers, FormField, FormRow } from '../../services/formDefinition';
import { answerOf, isComputedField, isDisplayField, isFieldVisible } from '../../services/formRules';
import { ComputedValue } from './ComputedValue';
import { fieldLabel, widthOf } from './formLayout';
import { FormInputsContext, FormPatientContext } from './formPatientContext';
import { PlainFormField } from './PlainFormField';

interface FormAnswerViewProps {
  field: FormField;
  value: unknown;
  band?: string | null;
  /** The questions around it: whose blood loss or pulse it is, they tell. */
  beside?: readonly FormField[];
}

/** Of a saved entry nothing more will be worked out: an answer was missing. */
const NO_RESULT = 'Not worked out';

/** One answer to read; a question that nobody answered says so. */
export function FormAnswerView({ field, value, band, beside }: FormAnswerViewProps) {
  const Own = useContext(FormInputsContext)[field.type];
  const { signature } = useContext(FormPatientContext);
  // What has an input of its own has no words: it is read there, too.
  if (Own)
    return (
      <div className="cf-field" data-width="whole">
        <Own field={field} value={value} disabled onChange={() => {}} />
      </div>
    );
  if (isDisplayField(field) || field.type === 'score') {
    return (
      <div className="cf-field" data-width="whole">
        {field.type === 'score' ? (
          <ComputedValue field={field} value={value} band={band} missing={NO_RESULT} />
        ) : (
          <PlainFormField field={field} value={null} onChange={() => {}} />
        )}
      </div>
    );
  }
  if (field.type === 'grid') {
    return (
      <div className="cf-answer" data-width="whole">
        <span>{field.label}</span>
        <FormRowsView fields={field.columns ?? []} rows={Array.isArray(value) ? (value as FormRow[]) : []} />
      </div>
    );
  }
  const text = savedAnswerText(field, value, { signature });
  const alarm = answerAlarm(field, value, { beside });
  return (
    <div className="cf-answer" data-width={widthOf(field)}>
      <span>{field.label}</span>
      {alarm ? (
        <Text component="b" c="red.8">
          {text} {alarm.arrow} {alarm.limit}
        </Text>
      ) : text ? (
        <b>{text}</b>
      ) : (
        <em>{isComputedField(field) ? NO_RESULT : 'Not answered'}</em>
      )}
    </div>
  );
}

interface FormRowsViewProps {
  fields: readonly FormField[];
  rows: readonly FormAnswers[];
}

export function FormRowsView({ fields, rows }: FormRowsViewProps) {
  const columns = fields.filter(field => !isDisplayField(field));
  if (rows.length === 0) return <em>No observations recorded yet.</em>;
  return (
    <div className="cf-grid">
      <Table verticalSpacing={6} horizontalSpacing={8}>
        <Table.Thead>
          <Table.Tr>
            <Table.Th w={32}>#</Table.Th>
            {columns.map(column => (
              <Table.Th key={column.code}>{fieldLabel(column)}</Table.Th>
            ))}
          </Table.Tr>
        </Table.Thead>
        <Table.Tbody>
          {rows.map((row, place) => (
            <Table.Tr key={String(row._key ?? place)}>
              <Table.Td>{place + 1}</Table.Td>
              {columns.map(column => {
                const value = answerOf(row, column.code);
                const isShown = isFieldVisible(column, row);
                const alarm = isShown ? answerAlarm(column, value, { beside: columns }) : undefined;
                return (
                  <Table.Td key={column.code} c={alarm && 'red.8'} fw={alarm && 700}>
                    {isShown && (answerText({ ...column, unit: undefined }, value) || '—')}
                    {alarm && ` ${alarm.arrow} ${alarm.limit}`}
                  </Table.Td>
                );
              })}
            </Table.Tr>
          ))}
        </Table.Tbody>
      </Table>
    </div>
  );
}
