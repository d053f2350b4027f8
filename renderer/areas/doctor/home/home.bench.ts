/*
 * Measures how long the worklist takes to appear when the ehr server answers slowly. The three
 * steps share hospital, so before has to run first: it opens the hospital and stores the
 * encounters, run times one opening of the page, and after closes the hospital.
 */
import { type BenchHospital, openBenchHospital } from '#tools/lib/benchHospital';
import type { Measure } from '#tools/lib/measures';

const PATIENTS = 200;
let hospital: BenchHospital;

/** From the dashboard's first paint until the patients stand there, each answer 300 ms late. */
export const worklistOnSlowLine: Measure = {
  name: 'The worklist of 200 patients stands, 300 ms a request',
  limit: 700,
  async before() {
    hospital = await openBenchHospital(true, ['admin-auth', 'doctor', 'support-chat-frame']);
    const { world } = hospital;
    const { user, facilityId } = await world.signIn('doctor');
    const patients = (await world.records('ehr', 'patients')).slice(0, PATIENTS);
    // One active encounter per patient, started a minute apart: index 0 starts now, index 199
    // began 3 hours and 19 minutes ago.
    await world.put(
      'ehr',
      'encounters',
      patients.map(({ _id }, index) => ({
        _id: `bench-${index}`,
        patientId: _id,
        type: 'OPD',
        status: 'active',
        startedAt: new Date(Date.now() - index * 60_000).toISOString(),
        doctorId: user.id,
        facilityId,
      })),
    );
  },
  async run() {
    const { world } = hospital;
    await world.fail({ server: 'ehr', mode: 'slow', ms: 300 });
    const { page, close } = await hospital.open('doctor', 'doctor');
    await page.getByText('Worklist', { exact: true }).waitFor();
    // The clock starts once the title "Worklist" is there, so starting the app is not counted.
    const start = performance.now();
    await page.locator('table[aria-label=Worklist]').waitFor();
    const taken = performance.now() - start;
    await close();
    // Lifts the delay, so that it does not carry over into whatever uses this world next.
    await world.heal();
    return taken;
  },
  after: () => hospital.close(),
};
