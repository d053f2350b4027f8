/*
 * Drives the record and patient searches in a browser as a person would, by typing, keys and
 * clicks, and checks what they hand back. The drug tests bring their own search function, while
 * the test of finding and retrying uses the `world` of `startWork` and turns its failures on and
 * off. Where a chosen patient must appear in the field, a small component keeps it in state,
 * because the field shows the value it is given.
 */
import { useState } from 'react';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { startWork } from '#ui/testing/startWork';
import { SearchBox } from '../page/Toolbar';
import { patientName, patientNumber } from '../people/patientFacts';
import { seriousFindings } from '../testing/accessibility';
import { VeltoProvider } from '../theme/VeltoProvider';
import { type FoundPatient, PatientSearch } from './PatientSearch';
import { RecordSearch } from './RecordSearch';
import { provideCardScanner } from './ScanCardButton';

test('answers to an earlier text are never offered', async () => {
  const answers = new Map<string, (names: string[]) => void>();
  // Each search stays pending until the test calls the resolver kept under its text, so the test
  // decides the order of the answers.
  const search = (text: string) => new Promise<string[]>(resolve => answers.set(text, resolve));
  const onChange = vi.fn();
  await render(
    <VeltoProvider>
      <RecordSearch
        label="Drug"
        what="drugs"
        value={null}
        onChange={onChange}
        search={search}
        itemKey={name => name}
        itemName={name => name}
      />
    </VeltoProvider>,
  );
  const field = page.getByRole('combobox', { name: 'Drug' });
  await field.fill('amox');
  // The first search must really be under way before the text changes, or there would be no late
  // answer to ignore.
  await vi.waitFor(() => expect(answers.has('amox')).toBe(true));
  await field.fill('ibup');
  await vi.waitFor(() => expect(answers.has('ibup')).toBe(true));
  // The newer answer comes first and the older one last: a field that simply showed the latest
  // arrival would end up offering Amoxicillin.
  answers.get('ibup')?.(['Ibuprofen']);
  answers.get('amox')?.(['Amoxicillin']);
  await expect.element(page.getByRole('option', { name: 'Ibuprofen' })).toBeVisible();
  await expect.element(page.getByRole('option', { name: 'Amoxicillin' })).not.toBeInTheDocument();
  // The arrow is needed: typing resets the selected option, so Enter alone would choose nothing.
  await userEvent.keyboard('{ArrowDown}{Enter}');
  expect(onChange).toHaveBeenCalledWith('Ibuprofen');
});

test('Enter in a search does not send the form around it', async () => {
  const onSubmit = vi.fn();
  function Fields() {
    const [text, setText] = useState('');
    return (
      <VeltoProvider>
        <form action={onSubmit}>
          <RecordSearch
            label="Drug"
            what="drugs"
            value={null}
            onChange={() => {}}
            search={async () => ['Amoxicillin']}
            itemKey={name => name}
            itemName={name => name}
          />
          <SearchBox value={text} onChange={setText} placeholder="Test name" />
          <input aria-label="Quantity" />
          <button type="submit">Order</button>
        </form>
      </VeltoProvider>
    );
  }
  await render(<Fields />);
  await page.getByRole('combobox', { name: 'Drug' }).fill('amox');
  await userEvent.keyboard('{Enter}');
  await page.getByRole('searchbox').fill('glu');
  await userEvent.keyboard('{Enter}');
  expect(onSubmit).not.toHaveBeenCalled();
  // An ordinary field does send the form, which shows that the silence before came from the
  // searches. Being called once also rules out a late submit from them.
  await page.getByLabelText('Quantity').fill('3');
  await userEvent.keyboard('{Enter}');
  await vi.waitFor(() => expect(onSubmit).toHaveBeenCalledOnce());
});

test('finds a patient; a changed text gives the choice up, a failure can be tried again', async () => {
  const { world } = await startWork('frontdesk');
  const [one] = await world.records<FoundPatient>('ehr', 'patients');
  const name = patientName(one!);
  let chosen: FoundPatient | null = null;
  function Field() {
    const [patient, setPatient] = useState<FoundPatient | null>(null);
    // Copied out at each render, so that the test can read what the field handed over.
    chosen = patient;
    return (
      <VeltoProvider>
        <PatientSearch label="Patient" value={patient} onChange={setPatient} />
      </VeltoProvider>
    );
  }
  await render(<Field />);
  const field = page.getByRole('combobox', { name: 'Patient' });
  // Set before anything is typed, so that the first search already meets the failure.
  await world.fail({ server: 'ehr', mode: 'status', status: 500 });
  await field.fill(patientNumber(one!).toLowerCase());
  await expect.element(page.getByRole('button', { name: 'Try again' })).toBeVisible();
  expect(await seriousFindings()).toEqual([]);
  await world.heal();
  // The keyboard is still in the field, where Enter repeats a failed search with the same text.
  await userEvent.keyboard('{Enter}');
  await page.getByRole('option', { name }).click();
  await expect.element(field).toHaveValue(`${name} · ${patientNumber(one!)}`);
  expect(chosen).toMatchObject({ _id: one!._id });

  // Any edit counts as a change, even one that leaves the patient's name standing. The choice is
  // gone at once, and leaving the field then drops the text too, so it ends empty.
  await field.fill(`${name} `);
  expect(chosen).toBeNull();
  await userEvent.tab();
  await expect.element(field).toHaveValue('');

  // Without the server an empty list proves nothing.
  await world.fail({ server: 'ehr', mode: 'down' });
  await field.fill('nobody at all');
  await expect.element(page.getByText(/this device knows no such patient/)).toBeVisible();
});

test('a patient can be found by the health card wherever one looks for them', async () => {
  // Must come before the render: without a provided scanner the button is not drawn.
  provideCardScanner(({ onUse, onClose }) => (
    <button
      type="button"
      onClick={() => {
        // Closing first takes the scanner off the page, and the patient must still reach the
        // field.
        onClose();
        onUse({ _id: 'p1', firstName: 'Ada', lastName: 'Low', mrn: 'MRN1' });
      }}
    >
      Card of Ada
    </button>
  ));
  function Field() {
    const [patient, setPatient] = useState<FoundPatient | null>(null);
    return (
      <VeltoProvider>
        <PatientSearch label="Patient" value={patient} onChange={setPatient} />
      </VeltoProvider>
    );
  }
  await render(<Field />);
  await page.getByRole('button', { name: 'Scan a health card' }).click();
  await page.getByRole('button', { name: 'Card of Ada' }).click();
  await expect.element(page.getByRole('combobox', { name: 'Patient' })).toHaveValue('Ada Low · MRN1');
  expect(await seriousFindings()).toEqual([]);
});
