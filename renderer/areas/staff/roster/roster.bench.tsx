/*
 * Measures how long the roster grid takes to appear with a full four weeks of places, and how long
 * it takes to follow when one place changes. Both measures go through the same function, which
 * mounts a new root, renders synchronously, waits for the paint and cleans up. The data is built
 * once when the module loads, so building it is not part of the time.
 */
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { addDays, today } from '#core/kit/dates';
import { weekOf } from '#core/kit/periods';
import type { Measure } from '#tools/lib/measures';
import { painted } from '#ui/testing/painted';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import {
  type RosterShift,
  rosterPeriodOf,
  rosterShiftOf,
  shiftDefinitionOf,
} from '../services/rosterRecords';
import { RosterGrid } from './RosterGrid';

/**
 * The Monday of next week, so the period starts in the future on whatever day this runs. Adding 27
 * days gives 28, both ends counted.
 */
const startDate = addDays(weekOf(today()).start, 7);
const period = rosterPeriodOf({ _id: 'p', startDate, endDate: addDays(startDate, 27), status: 'draft' });
const columns = ['Morning', 'Afternoon', 'Night', 'Day'].map(label =>
  shiftDefinitionOf({ _id: label, label }),
);
/** Four weeks of four shifts with ten places each. */
const slots = Array.from({ length: 28 }, (_, day) =>
  columns.flatMap(({ _id }) =>
    Array.from({ length: 10 }, (_, place) =>
      rosterShiftOf({
        _id: `${day} ${_id} ${place}`,
        shiftDate: addDays(startDate, day),
        shiftDefinitionId: _id,
        roleRequired: place === 0 ? 'Head Nurse' : 'Nurse',
        ...(place < 9 && { assignedNurseId: `n${place}`, assignedStaffName: `Elizabeth Kora ${place}` }),
      }),
    ),
  ),
).flat();
/**
 * These stand outside the component so that a second render passes the same props again, and just
 * the rows differ.
 */
const nothing = () => {};
const none = new Map();

const Grid = ({ rows }: { rows: readonly RosterShift[] }) => (
  <VeltoProvider>
    <RosterGrid
      period={period}
      columns={columns}
      slots={rows}
      issues={none}
      search=""
      onlyUnfilled={false}
      showCancelled={false}
      showsPast={true}
      canAdd={true}
      onOpen={nothing}
      onAdd={nothing}
    />
  </VeltoProvider>
);

async function drawn(again?: readonly RosterShift[]): Promise<number> {
  const place = document.createElement('div');
  document.body.append(place);
  const root = createRoot(place);
  try {
    let start = performance.now();
    // Without flushSync React may put the render off, and the wait for the paint could end before
    // it.
    flushSync(() => root.render(<Grid rows={slots} />));
    await painted();
    if (again) {
      // The clock starts anew, so the first render is left out of what is returned.
      start = performance.now();
      flushSync(() => root.render(<Grid rows={again} />));
      await painted();
    }
    return performance.now() - start;
  } finally {
    // Runs after the time was read, and also where a render throws, so one run leaves nothing in
    // the page for the next.
    root.unmount();
    place.remove();
  }
}

export const shows: Measure = {
  name: 'a roster of 1,120 places shows',
  limit: 200,
  run: () => drawn(),
};

export const follows: Measure = {
  name: 'it follows one that somebody else has filled',
  limit: 50,
  // Index 9 is the last place of the first morning, the one left without a nurse. The other rows
  // keep their identity, as they would where a single place was replaced.
  run: () =>
    drawn(
      slots.map((slot, at) =>
        at === 9 ? { ...slot, assignedNurseId: 'x', assignedStaffName: 'Ana' } : slot,
      ),
    ),
};
