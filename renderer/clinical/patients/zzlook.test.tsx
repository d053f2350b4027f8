/*
 * Opens the full patient profile in a real browser, clicks through its tabs and saves a screenshot
 * of each, in four states: with data, for a patient with nothing else recorded, with failing
 * servers and with the servers down. Each test hands run() a state name, a window size, the tabs
 * and, where needed, a step that prepares the world before the profile is drawn. The pictures are
 * meant to be looked at: the only thing asserted is that the main heading appears.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { FullPatientProfile } from './profile/FullPatientProfile';
import type { Fields } from '#core/kit/answers';

const shot = async (name: string) => {
  // A fixed pause gives requests and animations time to settle, since nothing here tells when a
  // tab is complete. Fourteen tabs spend 12.6 seconds on it, which is why the tests carry a long
  // timeout.
  await new Promise(resolve => setTimeout(resolve, 900));
  await page.screenshot({ path: `/work/main/node_modules/.looks/${name}.png` });
};
const TABS = ['Overview','History','Visits','Vitals','Labs','Imaging','Medicines','Stays','Referrals','Immunizations','Treatments','Body maps','Photos','Documents'];

async function run(state: string, size: [number, number], tabs: string[], prepare?: (w: Awaited<ReturnType<typeof startWork>>, p: Fields) => Promise<Fields | void>) {
  await page.viewport(...size);
  const work = await startWork('admin');
  const all = await work.world.records<Fields>('ehr', 'patients');
  const stays = await work.world.records<Fields>('ehr', 'encounters');
  const inpatient = stays.find(s => s.type === 'IPD' && s.status === 'active');
  // Prefers a patient with an active inpatient stay, and falls back to the first patient when
  // there is none.
  let patient = all.find(p => p._id === inpatient?.patientId) ?? all[0]!;
  // Runs before the render, so that failures set up here already meet the profile's first
  // requests. A prepare step that returns nothing keeps the chosen patient.
  patient = (await prepare?.(work, patient)) ?? patient;
  const screen = await render(
    <VeltoProvider>
      <FullPatientProfile user={work.user as never} patient={patient} onNavigate={() => {}} onLogout={() => {}} />
    </VeltoProvider>,
  );
  await expect.element(page.getByRole('heading', { level: 1 })).toBeVisible();
  for (const tab of tabs) {
    await page.getByRole('tab', { name: tab, exact: true }).click();
    // State and width are both in the name, so the two runs of 'full' do not overwrite each other:
    // full-Bodymaps-1440 and full-Bodymaps-1300.
    await shot(`${state}-${tab.replace(' ', '')}-${size[0]}`);
  }
  await screen.unmount();
  await work.world.close();
}

test('full', async () => {
  await run('full', [1440, 900], TABS);
  await run('full', [1300, 750], ['Overview', 'Vitals', 'Body maps']);
}, 120_000);
test('empty', async () => {
  await run('empty', [1440, 900], TABS, async ({ world, facilityId }) => {
    // Very long names and a birth year of 1921 also put the header's layout to the test. Only the
    // patient record is added, nothing that refers to its id.
    const p = { _id: 'a0b7cfa1-0000-4000-8000-00000000000a', firstName: 'Alexandrina-Maria', middleName: 'Konstantinopolitanska', lastName: 'Wolfeschlegelsteinhausenbergerdorff', gender: 'female', dateOfBirth: '1921-03-04', facilityId, currentFacilityIds: [facilityId] };
    await world.put('ehr', 'patients', [p]);
    return p;
  });
}, 120_000);
test('failed', async () => {
  await run('failed', [1440, 900], TABS, async ({ world }) => {
    for (const path of ['/patient-', '/patients/', '/emergency', '/inpatient', '/medications', '/imaging', '/referr', '/consult', '/immun', '/operating', '/bed', '/outpatient', '/appointments','/clinical','/laboratory','/data-sharing'])
      await world.fail({ mode: 'status', status: 500, path });
    await world.heal();
    await world.fail({ server: 'lis', mode: 'status', status: 500 });
    for (const path of ['/patient-', '/emergency', '/inpatient', '/medications', '/imaging', '/referr', '/consult', '/immun', '/operating', '/bed', '/outpatient', '/appointments','/clinical','/next-of-kin','/care-team','/notes','/body-maps','/clinical-photos','/lab-orders','/treatment-log','/previous-uploads','/summary','/uploads'])
      await world.fail({ server: 'ehr', mode: 'status', status: 500, path });
  });
}, 120_000);
test('offline', async () => {
  await run('offline', [1440, 900], TABS, async ({ world, user }, patient) => {
    // A first profile is opened while the servers still answer, so that the offline one can show
    // what was kept from that visit.
    const before = await render(
      <VeltoProvider>
        <FullPatientProfile user={user as never} patient={patient} onNavigate={() => {}} onLogout={() => {}} />
      </VeltoProvider>,
    );
    for (const tab of TABS) {
      // These three are not visited beforehand, so the offline pass opens them for the first time.
      if (['Imaging', 'Photos', 'Stays'].includes(tab)) continue;
      await page.getByRole('tab', { name: tab, exact: true }).click();
      await new Promise(resolve => setTimeout(resolve, 700));
    }
    // The first profile has to go before run() renders the second, or each tab name would be found
    // twice on the page.
    await before.unmount();
    await world.fail({ mode: 'down' });
  });
}, 120_000);
