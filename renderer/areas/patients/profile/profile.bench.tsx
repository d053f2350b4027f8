/*
 * Times two things a user waits for: the opening of a full patient profile, and the switch of the
 * trend chart to another vital. The first fills a test server, waits until the page shows what it
 * stored, and counts only the time after the last answer arrived. The second gives the chart its
 * readings directly and needs no server. Both draw through the same place and root, so one page
 * must be unmounted before the next is mounted: opening does that in its run, the chart keeps one
 * page for its runs.
 */
import { flushSync } from 'react-dom';
import { createRoot, type Root } from 'react-dom/client';
import { localCache } from '#core/cache/localCache';
import { applySettings } from '#core/config/settings';
import { setApiFacilityIdGetter, setAuthToken } from '#core/http/request';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { openWorld, type TestWorld } from '#servers/kit/testWorld';
import type { Measure } from '#tools/lib/measures';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { VitalTrends } from '../shared/trends/VitalTrends';
import { FullPatientProfile } from './FullPatientProfile';

const READINGS = 5000;
const VISITS = 400;
const TEN_YEARS = 3650 * 86_400_000;
const patientId = 'a0b7cfa1-0000-4000-8000-000000000001';

/** Moments over ten years, the last one just now. */
const moment = (at: number, of: number) =>
  new Date(Date.now() - ((of - 1 - at) / of) * TEN_YEARS).toISOString();

/**
 * The remainder of n keeps the values in a narrow band. The list is the key under which the
 * chart's history files a reading.
 */
const KINDS = [
  (n: number) => ({ kind: 'heart-rate', list: 'heartRate', value: 60 + (n % 50), rate: 60 + (n % 50) }),
  (n: number) => ({
    kind: 'blood-pressure',
    list: 'bloodPressure',
    value: `${110 + (n % 50)}/${70 + (n % 20)}`,
    systolic: 110 + (n % 50),
    diastolic: 70 + (n % 20),
  }),
  (n: number) => ({ kind: 'temperature', list: 'temperature', value: 36 + (n % 30) / 10, unit: 'C' }),
  (n: number) => ({ kind: 'oxygen-saturation', list: 'oxygenSaturation', value: 92 + (n % 8) }),
];

/**
 * The kinds take turns, which gives 1250 of each, oldest first. Reading 5 is the second kind: a
 * blood pressure of 115/75.
 */
const readings = Array.from({ length: READINGS }, (_, n) => ({
  _id: `reading-${n}`,
  patientId,
  recordedAt: moment(n, READINGS),
  ...KINDS[n % KINDS.length]!(n),
}));

/**
 * Every ninth visit, from 0 to 396, is a stay, which makes 45 of 400. All of them are over, so
 * none counts as present.
 */
const visits = (facilityId: string) =>
  Array.from({ length: VISITS }, (_, n) => ({
    _id: `visit-${n}`,
    patientId,
    facilityId,
    type: n % 9 ? 'OPD' : 'IPD',
    status: n % 9 ? 'completed' : 'discharged',
    startedAt: moment(n, VISITS),
    endedAt: moment(n, VISITS),
    department: 'Outpatients',
    diagnosis: 'Type 2 diabetes mellitus',
    doctorName: 'Helen Kaupa',
  }));

const frame = () => new Promise<number>(requestAnimationFrame);

/** Until what was drawn last has been painted: a frame's own callbacks run before that. */
async function painted(): Promise<void> {
  await frame();
  // The timer is set inside the frame's callback, so it fires as a later task, after that frame
  // had its turn to paint.
  await new Promise(resolve => setTimeout(resolve));
}

let place: HTMLElement;
let root: Root;
function mount(): void {
  place = document.createElement('div');
  document.body.append(place);
  root = createRoot(place);
}
function unmount(): void {
  root.unmount();
  place.remove();
}

let world: TestWorld;
let user: StoredSessionUser;

export const opens: Measure = {
  name: `a profile with ${READINGS} readings and ${VISITS} visits opens`,
  limit: 500,
  runs: 5,
  async before() {
    world = await openWorld();
    applySettings(world.settings);
    const signedIn = await world.signIn('admin');
    user = { ...signedIn.user, name: 'Grace Kila', role: 'admin' };
    setAuthToken(signedIn.token);
    setApiFacilityIdGetter(() => signedIn.facilityId);
    localCache.setFacilityIdGetter(() => signedIn.facilityId);
    const { facilityId } = signedIn;
    await world.put('ehr', 'patients', [{ _id: patientId, firstName: 'Ana', lastName: 'Kila', facilityId }]);
    await world.put('ehr', 'patient-vitals', readings);
    await world.put('ehr', 'encounters', visits(facilityId));
    // A browser's default buffer may hold only 250 entries and drops what comes later, and then
    // the last answer could be missing from the sum below.
    performance.setResourceTimingBufferSize(10_000);
  },
  async run() {
    // Answers of an earlier run would otherwise be among those from which the last arrival is
    // taken.
    performance.clearResourceTimings();
    mount();
    root.render(
      <VeltoProvider>
        <FullPatientProfile
          user={user}
          patient={{ _id: patientId }}
          onNavigate={() => {}}
          onLogout={() => {}}
        />
      </VeltoProvider>,
    );
    // All three texts must be there, or the clock would stop while a part of the page is still
    // empty.
    const isThere = () => {
      const text = place.textContent ?? '';
      return text.includes('Ana Kila') && text.includes('Last measured') && text.includes('Type 2 diabetes');
    };
    while (!isThere()) await frame();
    await painted();
    const end = performance.now();
    const answers = performance
      .getEntriesByType('resource')
      .filter(({ name }) => /\/history|\/visits|with-diagnoses|\/summary/.test(name));
    const arrived = Math.max(...answers.map(entry => (entry as PerformanceResourceTiming).responseEnd));
    unmount();
    // Both times count from the same origin. With the last answer in at 900 and the paint done at
    // 1250, the result is 350.
    return end - arrived;
  },
  after: () => world.close(),
};

const history: Record<string, object[]> = {};
// The list name becomes the key and is left out of the reading itself. Order is kept, so the lists
// run from oldest to newest.
for (const { list, ...reading } of readings) {
  history[list] ??= [];
  history[list].push(reading);
}

export const redraws: Measure = {
  name: 'the trend of another vital, over a year, is drawn',
  limit: 34,
  async before() {
    mount();
    // Without the flush, the period field might not be in the page yet when it is clicked below.
    flushSync(() =>
      root.render(
        <VeltoProvider>
          <VitalTrends history={history} />
        </VeltoProvider>,
      ),
    );
    await painted();
    place.querySelector<HTMLElement>('[aria-label="Period"]')?.click();
    await painted();
    // The options are sought in the whole document, since a list may be drawn outside the place
    // that was mounted.
    [...document.querySelectorAll<HTMLElement>('[role="option"]')]
      .find(each => each.textContent === 'Yearly')
      ?.click();
    await painted();
  },
  async run() {
    const chosen = place.querySelector<HTMLInputElement>('input[type="radio"]:checked')?.value;
    // Runs go back and forth between the two vitals. Clicking the one already chosen would change
    // nothing, and nothing would be measured.
    const next = chosen === 'bp' ? 'heartRate' : 'bp';
    await painted();
    const start = performance.now();
    place.querySelector<HTMLInputElement>(`input[value="${next}"]`)?.click();
    await painted();
    const taken = performance.now() - start;
    // A chart that failed to draw would look very fast. The count comes after the time is taken,
    // so it costs the measure nothing.
    if (place.querySelectorAll('.vt-day').length < 20) throw new Error('The trend is not drawn.');
    return taken;
  },
  after: unmount,
};
