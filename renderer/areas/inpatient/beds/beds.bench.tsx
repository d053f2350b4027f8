/*
 * Measures the milliseconds from rendering a ward of 400 beds until its first tile is there and
 * `painted` has resolved. The beds and the page state are built once, when the module loads, so
 * building them is not part of the time. `place` and `root` outlive a run, so that the next run or
 * `after` can clear away what the last one mounted.
 */
import { createRoot, type Root } from 'react-dom/client';
import type { Measure } from '#tools/lib/measures';
import { painted } from '#ui/testing/painted';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { bedOf } from '../services/bed';
import { wardOf } from '../services/bedRecords';
import type { BedsState } from './useBedsPage';
import { WardBeds } from './WardBeds';
import './beds.css';

const BEDS = 400;
/**
 * Bed n takes entry n % 7; with three of seven entries occupied, 172 of the 400 beds are.
 */
const STATES = ['occupied', 'available', 'occupied', 'cleaning', 'occupied', 'maintenance', 'reserved'];
const nothing = () => {};
const rights = { mayAdd: true, mayEdit: true, mayPlace: true, isDoctor: false };
const hall = wardOf({ _id: 'hall', name: 'Hall', totalBeds: BEDS });
const beds = Array.from({ length: BEDS }, (_, n) =>
  bedOf({
    _id: `bed-${n}`,
    bedNumber: `H-${n + 1}`,
    hasOxygen: n % 3 === 0,
    status: STATES[n % STATES.length],
    patient: { name: 'Mary Kila', mrn: `MRN${n}`, dateOfBirth: '1984-05-03' },
    admittedAt: new Date(Date.now() - n * 3_600_000).toISOString(),
  }),
);
/** As the page has it once everything has arrived. */
const state = {
  beds: { data: beds, loading: false, refreshing: false, reload: async () => {} },
  allocationOf: nothing,
  highlighted: '',
} as unknown as BedsState;

let place: HTMLElement;
let root: Root;

export const ward: Measure = {
  name: `a ward of ${BEDS} beds shows`,
  limit: 150,
  async run() {
    // On the first run neither exists yet, hence the `?.`.
    root?.unmount();
    place?.remove();
    place = document.createElement('div');
    document.body.append(place);
    root = createRoot(place);
    // Waits before the clock starts, so that clearing the old ward is not counted.
    await painted();
    const start = performance.now();
    root.render(
      <VeltoProvider>
        <WardBeds state={state} ward={hall} rights={rights} open={nothing} wardActions={[]} />
      </VeltoProvider>,
    );
    // `render` returns before the tiles are in the document, so each frame looks for one.
    while (!place.querySelector('.bw-tile')) await new Promise(requestAnimationFrame);
    await painted();
    return performance.now() - start;
  },
  after: () => root.unmount(),
};
