/*
 * Tests that a child's dose per kg is reckoned only from a weight that is recent and believable. A
 * small harness joins the weight hook to the dose component, so a weight recorded on screen has to
 * travel through the server and back into the shown dose. One test starts from an outdated weight,
 * the other from one that is ten times too high.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { addDays, today } from '#core/kit/dates';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { ChildDose } from './ChildDose';
import { useChildWeight } from './childWeight';
import { emptyDraft } from './prescriptionDraft';

/**
 * Three times 366 days is 1098, at least as long as any three calendar years, so the child has
 * turned three whatever the leap years.
 */
const child = { _id: 'child-1', firstName: 'Ana', lastName: 'Kila', dateOfBirth: addDays(today(), -3 * 366) };
const draft = { ...emptyDraft(), drug: 'Paracetamol (120 mg/5 mL)', dose: '180', doseUnit: 'mg' };

/**
 * Shows the weight's question beside the dose, as the component leaves that to its surroundings.
 * The age in days matches the birth date above.
 */
function Dose() {
  const weight = useChildWeight(child);
  const person = { ageDays: 3 * 366 };
  return (
    <>
      {weight && <ChildDose patientId="child-1" draft={draft} weight={weight} person={person} />}
      <p>{weight?.question}</p>
    </>
  );
}

// The two cases cover both ways of saving: an open visit takes the weight as a vital sign, while
// without one it goes to the growth records.
test.each([
  { visit: 'active', recordedIn: 'patient-vitals' },
  { visit: 'completed', recordedIn: 'growth-patient-vitals' },
])(
  'a child who was weighed as a baby is weighed again before the dose ($visit visit)',
  async ({ visit, recordedIn }) => {
    const { world } = await startWork('doctor');
    await world.put('ehr', 'patients', [child]);
    await world.put('ehr', 'encounters', [{ _id: 'e1', patientId: 'child-1', status: visit }]);
    // At 700 days ago the child was 1098 − 700 = 398 days old, about thirteen months, so 8 kg is
    // plausible but outdated.
    const baby = { value: 8, unit: 'kg', recordedAt: `${addDays(today(), -700)}T10:00:00Z` };
    await world.put('ehr', 'patient-vitals', [{ _id: 'w1', patientId: 'child-1', kind: 'weight', ...baby }]);
    await render(
      <VeltoProvider>
        <Dose />
      </VeltoProvider>,
    );
    await expect.element(page.getByText(/^The last weight, 8\skg, is of .*weigh the child/)).toBeVisible();
    await page.getByRole('textbox', { name: 'Weight now' }).fill('12');
    await page.getByRole('button', { name: 'Record weight' }).click();
    // The draft's 180 mg divided by the new 12 kg gives 15 mg per kg. The `\s` also matches a
    // non-breaking space between number and unit.
    await expect.element(page.getByText(/^15\smg per kg × 12\skg = 180\smg · weighed/)).toBeVisible();
    expect(await world.records('ehr', recordedIn)).toContainEqual(expect.objectContaining({ weight: 12 }));
  },
);

test('a saved weight with a slipped point opens no way to the doses of adults', async () => {
  const { world } = await startWork('doctor');
  await world.put('ehr', 'patients', [child]);
  await world.put('ehr', 'encounters', [{ _id: 'e1', patientId: 'child-1', status: 'active' }]);
  // Taken a minute ago, this weight is not outdated; only its size, 140 instead of 14, can raise
  // the question.
  const slip = { value: 140, unit: 'kg', recordedAt: new Date(Date.now() - 60_000).toISOString() };
  await world.put('ehr', 'patient-vitals', [{ _id: 'w1', patientId: 'child-1', kind: 'weight', ...slip }]);
  await render(
    <VeltoProvider>
      <Dose />
    </VeltoProvider>,
  );
  await expect.element(page.getByText(/^Weight 140\skg at 3\syears\?/)).toBeVisible();
  await page.getByRole('textbox', { name: 'Weight now' }).fill('14');
  await page.getByRole('button', { name: 'Record weight' }).click();
  // 180 ÷ 14 is about 12.86, and the pattern begins after that figure, so the test does not depend
  // on its rounding.
  await expect.element(page.getByText(/per kg × 14\skg = 180\smg · weighed/)).toBeVisible();
});
