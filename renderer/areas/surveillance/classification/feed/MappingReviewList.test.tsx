import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { startPage } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { storeScopeOf } from '../../services/surveillanceScope';
import { storeSurveillanceSession } from '../../services/surveillanceSession';
import { GeoScopeProvider } from '../../shared/useGeoScope';
import { MappingReviewList } from './MappingReviewList';

test('every mapping under review is listed, however many there are', async () => {
  const world = await startPage();
  const { token, user } = await world.signIn('epidemiologist', 'surveillance');
  storeSurveillanceSession(token, { ...user });
  storeScopeOf({ ...user, countryCode: 'PG' });
  const many = Array.from({ length: 130 }, (_, at) => {
    return { _id: `m${at}`, icd10Code: `Z99.${at + 100}`, status: 'under_review', confidence: 50 };
  });
  await world.put('surveillance', 'syndrome-mappings', many);
  await render(
    <VeltoProvider>
      <GeoScopeProvider user={user}>
        <MappingReviewList />
      </GeoScopeProvider>
    </VeltoProvider>,
  );
  const held = await world.records('surveillance', 'syndrome-mappings');
  const open = held.filter(({ status }) => status === 'under_review').length;
  expect(open).toBeGreaterThan(100);
  // Only what is in sight is drawn; the heading counts as a row.
  await expect
    .element(page.getByRole('table', { name: 'Mappings under review' }))
    .toHaveAttribute('aria-rowcount', `${open + 1}`);
});
