import { Button, TextInput } from '@mantine/core';
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { allergyState } from '#core/clinical/allergyState';
import { ConfirmModal } from '../dialogs/ConfirmModal';
import { Dialog } from '../dialogs/Dialog';
import { VeltoProvider } from '../theme/VeltoProvider';
import { provideAllergyEditor } from './allergyEditor';
import { PatientBar, PatientLine, PatientTitle } from './PatientBar';

test('allergies of somebody who has died leave the buttons beside them where they are', async () => {
  const patient = { name: 'Esther Wari', dateOfBirth: '1979-10-11', isDeceased: true };
  const view = (allergies: Parameters<typeof PatientBar>[0]['allergies']) => (
    <VeltoProvider>
      <div style={{ width: 1020 }}>
        <PatientBar
          patient={patient}
          allergies={allergies}
          onBack={() => {}}
          actions={['Order autopsy', 'Death certificate', 'Release body'].map(name => (
            <Button key={name}>{name}</Button>
          ))}
        />
        <p>In the morgue</p>
      </div>
    </VeltoProvider>
  );
  const { rerender } = await render(view({ kind: 'loading' }));
  const places = () =>
    [page.getByRole('button', { name: 'Release body' }), page.getByText('In the morgue')].map(
      each => each.element().getBoundingClientRect().top,
    );
  await document.fonts.ready;
  const before = places();
  await rerender(view(allergyState({ entries: [{ name: 'Latex', reaction: 'Itching' }] })));
  await expect.element(page.getByText('Latex')).toBeVisible();
  expect(places()).toEqual(before);
});

test.for([1160, 1020, 755])(
  'nothing that comes late moves a button of a head that is %i px wide',
  async width => {
    provideAllergyEditor({ Dialog: () => null, isAllowed: () => true });
    const baby = {
      _id: 'b1',
      name: 'Baby of Dorothy Sios',
      dateOfBirth: '2026-12-30',
      gender: 'F',
      mrn: 'MRN000331',
    };
    const view = (late?: boolean) => (
      <VeltoProvider>
        <div style={{ width }}>
          <PatientBar
            patient={late ? { ...baby, warnings: [{ kind: 'result', text: 'Bilirubin 340 µmol/L' }] } : baby}
            allergies={allergyState({ entries: [] })}
            onBack={() => {}}
            place={late && 'mother Dorothy Sios · 3.29 kg (1 Jan)'}
            actions={
              <>
                {late && <Button>NICU, cot 3</Button>}
                <Button>Birth certificate</Button>
              </>
            }
          />
          <p>Vaccine plan</p>
        </div>
      </VeltoProvider>
    );
    const { rerender } = await render(view());
    const places = () =>
      [
        ...['Back', 'Record allergies', 'Birth certificate'].map(name => page.getByRole('button', { name })),
        page.getByText('Vaccine plan'),
      ].map(each => {
        const { left, top } = each.element().getBoundingClientRect();
        return [left, top];
      });
    await document.fonts.ready;
    const before = places();
    await rerender(view(true));
    await expect.element(page.getByText('Bilirubin')).toBeVisible();
    expect(places()).toEqual(before);
  },
);

const measured = { name: 'Anna Vagi', dateOfBirth: '1979-10-11' };

test.for([
  ['title', whose => ({ title: <PatientTitle title="Vital signs" {...whose} /> })],
  ['line below it', whose => ({ title: 'Vital signs', sub: <PatientLine {...whose} /> })],
] satisfies [
  string,
  (whose: Parameters<typeof PatientLine>[0]) => Pick<Parameters<typeof Dialog>[0], 'title' | 'sub'>,
][])(
  'long allergies in the %s of a dialog push away no field that somebody points at; the first one has the keyboard',
  async ([, head]) => {
    const view = (allergies: Parameters<typeof PatientLine>[0]['allergies']) => (
      <VeltoProvider>
        <Dialog {...head({ patient: measured, allergies })} onClose={() => {}} foot={<Button>Save</Button>}>
          <TextInput label="SpO₂" />
        </Dialog>
      </VeltoProvider>
    );
    const { rerender } = await render(view({ kind: 'loading' }));
    await expect.element(page.getByText('Anna Vagi')).toBeVisible();
    // Hidden ones have no role.
    expect(page.getByRole('textbox').query()).toBeNull();
    expect(page.getByRole('button', { name: 'Save' }).query()).toBeNull();
    const isOnItsWay = () =>
      document.getAnimations().some(each => each instanceof CSSAnimation && each.animationName === 'ui-pass');
    expect(isOnItsWay()).toBe(true);
    const names = ['Amoxicillin with clavulanic acid', 'Iodinated contrast media', 'Natural rubber latex'];
    await rerender(view(allergyState({ entries: names.map(name => ({ name, reaction: 'Anaphylaxis' })) })));
    await expect.element(page.getByText('Natural rubber latex')).toBeVisible();
    await expect.element(page.getByRole('textbox', { name: 'SpO₂' })).toHaveFocus();
    expect(isOnItsWay()).toBe(false);
    await expect.element(page.getByRole('button', { name: 'Save' })).toBeVisible();
  },
);

test('nobody answers a question about a patient before the allergies stand above its buttons', async () => {
  const view = (allergies: Parameters<typeof PatientLine>[0]['allergies']) => (
    <VeltoProvider>
      <ConfirmModal
        title="Start the operation?"
        message={
          <div>
            <PatientLine patient={measured} allergies={allergies} />
          </div>
        }
        confirmLabel="Start"
        onConfirm={() => {}}
        onCancel={() => {}}
      />
    </VeltoProvider>
  );
  const { rerender } = await render(view({ kind: 'loading' }));
  await expect.element(page.getByText('Anna Vagi')).toBeVisible();
  const start = page.getByRole('button', { name: 'Start' });
  expect(start.query()).toBeNull();
  await rerender(view(allergyState({ entries: [{ name: 'Latex', reaction: 'Itching' }] })));
  await expect.element(start).toHaveFocus();
});
