/*
 * Runs the body maps panel in a real browser against a test server and checks both what the user
 * sees and what ends up stored. Each test starts from a fresh sign-in with one patient and one
 * measured weight, then works through the panel by its visible labels. Between the clicks the
 * tests change records behind the panel's back or cut the connection, to prove that refused or
 * failed saves keep the user's entries. Within a test the steps build on each other, so their
 * order matters.
 */
import { beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { TestWorld } from '#servers/kit/testWorld';
import { seriousFindings } from '#ui/testing/accessibility';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { bodyFigureGeometry, shapeCentroid } from '../services/bodyFigureGeometry';
import { BodyMapsPanel } from '../shared/body-maps/BodyMapModal';

/**
 * Replaced before every test; the helpers below read it when they are called.
 */
let world: TestWorld;

// The patient must belong to the facility the doctor signed in to, hence the facility fields taken
// from the sign-in answer.
beforeEach(async () => {
  await page.viewport(1300, 900);
  ({ world } = await startWork('doctor', { sample: false }));
  const { facilityId } = await world.signIn('doctor');
  const here = { facilityId, currentFacilityIds: [facilityId], isActive: true };
  await world.put('ehr', 'patients', [
    { _id: 'p1', firstName: 'Ada', lastName: 'Low', dateOfBirth: '1990-05-01', ...here },
  ]);
  // The only weight on record. No test types one, so the fluid plan of the burn test depends on
  // these 70 kg.
  await world.put('ehr', 'patient-vitals', [
    {
      _id: 'w1',
      patientId: 'p1',
      kind: 'weight',
      weight: 70,
      value: 70,
      unit: 'kg',
      recordedAt: '2026-01-01',
    },
  ]);
});

/**
 * The encounter type and id make maps saved here read "ED visit (current)", which the tests wait
 * for.
 */
const open = () =>
  render(
    <VeltoProvider>
      <div style={{ background: '#fff' }}>
        <BodyMapsPanel
          patientId="p1"
          dateOfBirth="1990-05-01"
          currentEncounter={{ type: 'emergency', id: 'v1' }}
        />
      </div>
    </VeltoProvider>,
  );
const button = (name: string | RegExp) => page.getByRole('button', { name });
/**
 * Reads the stored records directly, so that expectations do not rest on what the panel displays.
 */
const maps = () => world.records<Record<string, unknown>>('ehr', 'body-maps');

/** The drawn figure covers the exact regions: whoever points at the middle of one hits it. */
function missedRegions(view: 'front' | 'back'): string[] {
  // Relies on the front view being drawn before the back view.
  const drawing = document.querySelectorAll<SVGSVGElement>('.bf svg')[view === 'front' ? 0 : 1]!;
  const { shapes } = bodyFigureGeometry('adult', view);
  return shapes
    .filter(shape => {
      // The centroid is in the drawing's own units; the screen matrix turns it into the page
      // coordinates that elementFromPoint expects. A point outside the viewport would hit nothing,
      // so the figures must fit into the size set before each test.
      const { x, y } = shapeCentroid(shape);
      const at = new DOMPoint(x, y).matrixTransform(drawing.getScreenCTM()!);
      const hit = document.elementFromPoint(at.x, at.y)?.closest('[data-region]');
      return hit?.getAttribute('data-region') !== shape.regionId;
    })
    .map(shape => shape.regionId);
}

test('marks are placed, changed in a new version, refused when stale, and compared', async () => {
  await open();
  await button('New injury map').click();
  // Comparing names instead of counts makes a failure say which regions were missed.
  expect([missedRegions('front'), missedRegions('back')]).toEqual([[], []]);
  await button('Add mark: Left thigh (front)').click();
  await page.getByRole('combobox', { name: 'Mark type' }).click();
  await page.getByRole('option', { name: 'Abrasion' }).click();
  // Typed with a decimal comma; the stored length is expected to be the number 2.5.
  await page.getByLabelText('Length (cm)').fill('2,5');
  expect(await seriousFindings()).toEqual([]);
  await button('Save map').click();
  await expect.element(page.getByText('1 mark · ED visit (current)')).toBeVisible();
  const [first] = await maps();
  expect(first).toMatchObject({
    encounterId: 'v1',
    marks: [{ regionId: 'left_thigh_front', type: 'abrasion', lengthCm: 2.5 }],
  });

  await button('Update').click();
  // The new mark keeps its preset type, which is why the comparison below finds a laceration.
  await button('Add mark: Back of head').click();
  // Somebody else was faster.
  await world.put('ehr', 'body-maps', [{ ...first, _id: 'other', supersedesId: first!._id }]);
  // Refused, because the version being updated has meanwhile been superseded by the record put in
  // above.
  await button('Save new version').click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('Someone saved a newer version');
  // With the rival version removed, the first map is current again. The same click now succeeds
  // without the mark being placed anew, which shows that the refusal kept the draft.
  await world.put('ehr', 'body-maps', [{ _id: 'other', removed: { reason: 'x' } }]);
  await button('Save new version').click();
  await expect.element(page.getByText('2 marks · ED visit (current)')).toBeVisible();

  await button('Compare').click();
  await expect.element(page.getByText('#2 Laceration — Back of head')).toBeVisible();
  await button('Close').click();

  // Removes the two-mark version; the one-mark version must then come back as the current one.
  await button('Remove').click();
  await expect.element(page.getByText(/The previous version becomes the current one again/)).toBeVisible();
  await page.getByRole('textbox', { name: 'Reason' }).fill('Wrong patient');
  await page.getByRole('dialog').getByRole('button', { name: 'Remove' }).click();
  await expect.element(page.getByText('1 mark · ED visit (current)')).toBeVisible();
});

test('a burn map shows its figures while it is shaded, and the server works them out anew', async () => {
  await open();
  await button('New burn map').click();
  await button('Shade burn: Chest and abdomen').click();
  await button('Shade burn: Left thigh (front)').click();
  await expect.element(page.getByText('17.8% TBSA burned (preview)')).toBeVisible();
  await expect.element(page.getByText(/Fluid plan needs a weight and the time of the burn/)).toBeVisible();
  // Halving this region takes away 6.5 points, from 17.8 to 11.3, so the whole region is worth
  // 13%.
  await page.getByRole('combobox', { name: 'Amount: Chest and abdomen' }).selectOptions('0.5');
  await expect.element(page.getByText('11.3% TBSA burned (preview)')).toBeVisible();
  expect(await seriousFindings()).toEqual([]);
  // toISOString writes UTC, so the zone offset is subtracted to make its digits show local time.
  // At UTC+2 the offset is -120 minutes, and subtracting it adds two hours.
  const hourAgo = new Date(Date.now() - 3_600_000 - new Date().getTimezoneOffset() * 60_000);
  const [year, month, day, time] = hourAgo.toISOString().split(/[-T.]/);
  // Day, month, year, then hours and minutes, digits only. 5 March 2026 at 14:07 becomes
  // 050320261407: replace drops the first colon, and the slice cuts off the seconds.
  const typed = `${day}${month}${year}${time!.replace(':', '').slice(0, 4)}`;
  await page.getByRole('textbox', { name: 'Time of burn' }).fill(typed);

  // The save fails first and is repeated after healing without any new input, so the draft has to
  // survive the failure.
  await world.fail({ mode: 'down' });
  await button('Save map').click();
  await expect.element(page.getByText('You are offline. Body maps can only be saved online.')).toBeVisible();
  await world.heal();
  await button('Save map').click();
  // 4 mL × 70 kg × 11.3 %: the weight is the last one measured.
  await expect.element(page.getByText('3,164 mL')).toBeVisible();
});

test('a photo that could not be uploaded stays with its mark until it is', async () => {
  await open();
  await button('New injury map').click();
  await button('Add mark: Left hand (front)').click();
  const canvas = Object.assign(document.createElement('canvas'), { width: 8, height: 8 });
  const picture = await new Promise<Blob | null>(resolve => canvas.toBlob(resolve));
  const photo = new File([picture!], 'hand.png', { type: 'image/png' });
  // Only uploads fail; everything else still answers. The refused save below is therefore due to
  // the waiting photo and not to a lost connection.
  await world.fail({ mode: 'down', path: '/clinical-photos', method: 'POST' });
  await userEvent.upload(document.querySelector<HTMLInputElement>('.bm-mark input[type="file"]')!, photo);
  await expect.element(page.getByText(/Photos upload when the connection returns/)).toBeVisible();
  await button('Save map').click();
  await expect.element(page.getByText(/A photo has not been uploaded yet/)).toBeVisible();

  await world.heal();
  // Uploads the waiting photo again. The picture has to appear before saving, since a save with a
  // waiting photo is refused.
  await button('Try again').click();
  await expect.element(page.getByRole('img', { name: 'Laceration — Left hand (front)' })).toBeVisible();
  await button('Save map').click();
  await expect.element(page.getByText('1 mark · ED visit (current)')).toBeVisible();
  const [stored] = await world.records('ehr', 'clinical-photos');
  // The mark must point to the photo that really was stored, not to a temporary id.
  expect((await maps())[0]?.marks).toMatchObject([{ photoIds: [stored?._id] }]);
});
