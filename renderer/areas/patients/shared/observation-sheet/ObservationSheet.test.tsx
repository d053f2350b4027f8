import '#core/session/sessionStore';
import { TextInput } from '@mantine/core';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { validateRows } from '#areas/forms/services/formRules';
import { getApiFacilityId } from '#core/http/request';
import type { Fields } from '#core/kit/answers';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { type ClinicalForms, provideClinicalForms, type SheetField } from './clinicalForms';
import { ObservationSheet } from './ObservationSheet';
import { cellText, recordedValue } from './observationRules';

const fields: SheetField[] = [
  { code: 'at', label: 'Time', type: 'datetime', required: true },
  { code: 'pulse', label: 'Pulse', type: 'number', required: true, validation: { min: 20, max: 220 } },
  { code: 'reason', label: 'Reason', type: 'text', required: true, onlyWith: 'pulse' },
  { code: 'fetal_heart', label: 'Fetal heart', type: 'number' },
  { code: 'ward', label: 'Ward', type: 'text' },
];

/** Forms of one chart, whose entries stay in this test. */
function chart() {
  const rows: Fields[] = [];
  let refusal = '';
  const forms: ClinicalForms = {
    getDefinition: async () => ({
      data: { formName: 'Labour chart', sections: [{ key: 'rows', repeating: true }], fields },
    }),
    getContext: async () => ({}),
    listEntries: async () => ({ rows: [...rows] }),
    addEntry: async (_, row) => {
      if (refusal) throw new Error(refusal);
      return rows.push({ ...row, recordedByName: 'Anna Wari', recordedByDesignation: 'Midwife' });
    },
    openPrintable: async () => ({ ok: false, error: 'Print failed (500)' }),
    unwrapRowsMeta: answer => ({
      rows: (answer as { rows: Fields[] }).rows,
      meta: { packInSitu: rows.length === 0 },
    }),
    fieldsOfSection: definition => definition.fields ?? [],
    validateRows: validateRows as ClinicalForms['validateRows'],
    isFieldVisible: ({ onlyWith }, answers) => !onlyWith || answers[String(onlyWith)] === '150',
    collectColumnBindings: (_, answers) => answers,
    DERIVED_FIELD_CODES: ['ward'],
    ClinicalFormField: ({ field, value, error, onChange }) => (
      <TextInput
        label={field.label}
        value={String(value ?? '')}
        error={error}
        onChange={event => onChange(field.code, event.currentTarget.value)}
      />
    ),
    PrintableFormHeader: () => null,
  };
  const refuse = (message: string) => {
    refusal = message;
  };
  return { forms, rows, refuse };
}

let world: ReturnType<typeof chart>;
const sheet = (
  <VeltoProvider>
    <ObservationSheet formCode="LABOUR" patientId="p1" />
  </VeltoProvider>
);
beforeEach(async () => {
  world = chart();
  provideClinicalForms(world.forms);
  await render(sheet);
});
afterEach(() => {
  provideClinicalForms(undefined);
  vi.useRealTimers();
  localStorage.clear();
});

// More than a day apart: no computer is set to the zone of both.
test.each([
  ['Etc/GMT-14', '2026-03-11T01:30'],
  ['Etc/GMT+12', '2026-03-09T23:30'],
])('a line begins with what the clock shows on the ward in %s', async (zone, there) => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-10T11:30:00Z') });
  const clock = JSON.stringify({ zone, morning: '07:00' });
  localStorage.setItem(`velto_hospital_clock_${getApiFacilityId()}`, clock);
  await render(sheet);
  await expect.element(page.getByLabelText('Time').last()).toHaveValue(there);
});

test('a row is recorded once everything that is asked for is there; a refused one stays to be sent again', async () => {
  await expect.element(page.getByText('No observations recorded yet.')).toBeVisible();
  await expect.element(page.getByText(/A vaginal pack is recorded as/)).toBeVisible();
  const record = page.getByRole('button', { name: 'Record observation' });
  // It is of now until somebody says otherwise.
  await expect
    .element(page.getByLabelText('Time'))
    .toHaveValue(expect.stringMatching(/^\d{4}-\d\d-\d\dT\d\d:\d\d$/));
  await page.getByLabelText('Time').fill('2026-03-05T14:05');
  await record.click();
  await expect.element(page.getByText('Pulse is required')).toBeVisible();
  await expect.element(page.getByText('Reason is required')).not.toBeInTheDocument();

  await page.getByLabelText('Pulse').fill('1240');
  await record.click();
  await expect.element(page.getByText('Pulse cannot be above 220')).toBeVisible();

  world.refuse('The chart is closed');
  await page.getByLabelText('Pulse').fill('150');
  await page.getByLabelText('Reason').fill('Pain');
  await page.getByLabelText('Pulse').fill('84');
  await page.getByLabelText('Fetal heart').fill('80');
  await expect.element(page.getByText(/^Fetal heart under 110: .* call a doctor/)).toBeVisible();
  await record.click();
  await expect.element(page.getByText('The chart is closed')).toBeVisible();
  world.refuse('');
  await record.click();
  await expect.element(page.getByRole('cell', { name: '05/03 14:05' })).toBeVisible();
  await expect.element(page.getByRole('cell', { name: 'Anna Wari, Midwife' })).toBeVisible();
  await expect.element(page.getByRole('cell', { name: '80 ↓ under 110' })).toBeVisible();
  await expect.element(page.getByText(/A vaginal pack is recorded as/)).not.toBeInTheDocument();
  await expect.element(page.getByLabelText('Pulse')).toHaveValue('');
  expect(world.rows).toMatchObject([{ patientId: 'p1', pulse: '84' }]);
  expect(world.rows[0]?.reason).toBeUndefined();

  await page.getByRole('button', { name: 'Print sheet' }).click();
  await expect.element(page.getByText('Print failed (500)')).toBeVisible();
});

test('values are shown as a chart shows them', () => {
  const options = [{ value: 'ok', label: 'Normal' }];
  const shown = (type: string, value: unknown) => cellText({ code: 'x', label: 'X', type, options }, value);
  expect([
    shown('date', '2026-03-05'),
    shown('boolean', false),
    shown('number', 0),
    shown('text', ''),
  ]).toEqual(['5 Mar 2026', 'No', '0', '—']);
  expect([shown('select', 'ok'), shown('multiselect', ['ok', 'x'])]).toEqual(['Normal', 'Normal, x']);
});

test('what a server keeps under the names of its columns is found again', () => {
  const pulse: SheetField = { code: 'pulse', label: 'Pulse', type: 'number' };
  const bound = (column: string, group?: string) => ({
    ...pulse,
    binding: { kind: 'column', column, group },
  });
  expect(recordedValue(bound('heartRate'), { heartRate: 88 })).toBe(88);
  expect(recordedValue(bound('rate', 'heart'), { heart: { rate: 88 } })).toBe(88);
  expect(recordedValue(pulse, { pulse: 88 })).toBe(88);
});
