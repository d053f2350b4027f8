import { Button } from '@mantine/core';
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { allergyState } from '#core/clinical/allergyState';
import { VeltoProvider } from '../theme/VeltoProvider';
import { PatientBar } from './PatientBar';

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
