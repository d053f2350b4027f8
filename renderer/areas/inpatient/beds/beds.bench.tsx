import { createRoot } from 'react-dom/client';
import type { StoredSessionUser } from '#core/session/sessionStore';
import type { TestWorld } from '#servers/kit/testWorld';
import type { Measure } from '#tools/lib/measures';
import { painted } from '#ui/testing/painted';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { BedsAndWardsPage } from './BedsAndWardsPage';

const BEDS = 400;
const wardId = 'ward-of-many';
const STATES = ['occupied', 'available', 'occupied', 'cleaning', 'occupied', 'maintenance', 'reserved'];
const nothing = () => {};

let world: TestWorld;
let user: StoredSessionUser;

export const ward: Measure = {
  name: `a ward of ${BEDS} beds is drawn once its beds have arrived`,
  limit: 150,
  runs: 9,
  async before() {
    let facilityId: string;
    ({ world, user, facilityId } = await startWork('frontdesk'));
    await world.put('ehr', 'wards', [{ _id: wardId, name: 'Hall', type: 'general', facilityId }]);
    const beds = Array.from({ length: BEDS }, (_, n) => ({
      _id: `bed-${n}`,
      bedNumber: `H-${n + 1}`,
      bedType: 'standard',
      hasOxygen: n % 3 === 0,
      status: STATES[n % STATES.length],
      patientName: 'Mary Kila',
      wardId,
      facilityId,
    }));
    await world.put('ehr', 'beds', beds);
    performance.setResourceTimingBufferSize(10_000);
  },
  async run() {
    performance.clearResourceTimings();
    const place = document.createElement('div');
    document.body.append(place);
    const root = createRoot(place);
    root.render(
      <VeltoProvider>
        <BedsAndWardsPage
          hideLayout
          user={user}
          initialOptions={{ wardId }}
          onNavigate={nothing}
          onLogout={nothing}
        />
      </VeltoProvider>,
    );
    while (!place.querySelector('.bw-tile')) await new Promise(requestAnimationFrame);
    await painted();
    const end = performance.now();
    const answers = performance
      .getEntriesByType('resource')
      .filter(({ name }) => name.includes('/bed-management/wards'));
    const arrived = Math.max(...answers.map(entry => (entry as PerformanceResourceTiming).responseEnd));
    root.unmount();
    place.remove();
    return end - arrived;
  },
  after: () => world.close(),
};
