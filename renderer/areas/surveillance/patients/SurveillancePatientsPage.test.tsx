/*
 * Runs the patients page in a browser against a test world with sample data, and slows single
 * paths to see what the page shows while an answer is awaited. Both halves keep the same order: a
 * path is slowed, the page is used, the state in between is checked, and after healing the real
 * answer is checked.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { applySettings } from '#core/config/settings';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { openWorld } from '#servers/kit/testWorld';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { storeScopeOf } from '../services/surveillanceScope';
import { storeSurveillanceSession } from '../services/surveillanceSession';
import { GeoScopeProvider } from '../shared/useGeoScope';
import { SurveillancePatientsPage } from './SurveillancePatientsPage';

test('nobody is opened out of the search before, and newborns that are awaited are not none', async () => {
  const world = await openWorld({ sample: true });
  applySettings(world.settings);
  const { token, user } = await world.signIn('epidemiologist', 'surveillance');
  storeSurveillanceSession(token, { ...user });
  storeScopeOf({ ...user, countryCode: 'PG' });
  // Set before the first render, so that the newborn units are still awaited when their dashboard
  // is opened.
  await world.fail({ mode: 'slow', path: 'nicu' });
  const opened: unknown[] = [];
  await render(
    <VeltoProvider>
      <GeoScopeProvider user={user}>
        <SurveillancePatientsPage
          user={user as unknown as StoredSessionUser}
          onViewPatient={patient => opened.push(patient.name)}
        />
      </GeoScopeProvider>
    </VeltoProvider>,
  );
  const view = page.getByRole('button', { name: /^View / }).first();
  await expect.element(view).toBeVisible();
  await page.getByText('NICU Dashboard').click();
  await expect.element(page.getByText('No NICU Patients Found')).not.toBeInTheDocument();

  await world.heal();
  await expect.element(page.getByText(/in NICU$/).first()).toBeVisible();
  await world.fail({ mode: 'slow', path: '/patients' });
  await page.getByPlaceholder('Search by name /Velto ID').fill('Nobody of that name');
  // The register keeps the rows of the former search while the new one is awaited, but marks them
  // as disabled.
  const former = page.getByRole('group').filter({ has: page.getByRole('status') });
  await expect.element(former.first()).toHaveAttribute('aria-disabled', 'true');
  // Forced past the checks that precede a click, so that it is tried on the disabled rows and the
  // empty list proves something.
  await view.click({ force: true });
  expect(opened).toEqual([]);
  await world.heal();
  await expect.element(page.getByText('No patients found')).toBeVisible();
  await world.close();
});
