/*
 * Measures how long the list of due vaccines takes from mounting to its first drawn rows. `before`
 * fills a test world and sets the shared `world`, so it has to finish before `run` and `after`.
 */
import { createRoot } from 'react-dom/client';
import type { TestWorld } from '#servers/kit/testWorld';
import type { Measure } from '#tools/lib/measures';
import { painted } from '#ui/testing/painted';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { useDueList } from './useDueList';
import { VaccinationsWorklist } from './VaccinationsWorklist';

const CHILDREN = 5000;
let world: TestWorld;

const Page = () => <VaccinationsWorklist due={useDueList()} />;

export const dueList: Measure = {
  name: 'Vaccines due of 5,000 children, asked for and drawn',
  limit: 300,
  async before() {
    ({ world } = await startWork('nurse'));
    const [known] = await world.records<Record<string, unknown> & { _id: string }>(
      'ehr',
      'vaccine-schedules',
    );
    const child = (await world.records('ehr', 'patients')).find(each => each._id === known!.patientId)!;
    // Three days ago: late, but far from the four weeks after which the worklist speaks of
    // defaulters.
    const day = new Date(Date.now() - 3 * 86_400_000).toISOString();
    const ids = Array.from({ length: CHILDREN }, (_, index) => `many ${index}`);
    await world.put(
      'ehr',
      'patients',
      ids.map((_id, index) => ({ ...child, _id, id: _id, patientId: _id, fullName: `Aaron Kila ${index}` })),
    );
    // The copied dose may already have been given, so the fields that would say so are cleared
    // after the spread.
    await world.put(
      'ehr',
      'vaccine-schedules',
      ids.map(patientId => ({
        ...known,
        _id: `due ${patientId}`,
        id: `due ${patientId}`,
        patientId,
        dueDate: day,
        status: 'planned',
        immunizationRecordId: undefined,
        windowEndsAt: undefined,
        administeredAt: undefined,
      })),
    );
  },
  async run() {
    const place = document.createElement('div');
    document.body.append(place);
    const root = createRoot(place);
    const start = performance.now();
    root.render(
      <VeltoProvider>
        <Page />
      </VeltoProvider>,
    );
    // Looks once per frame until 8 rows stand in the table. With fewer rows the wait would not
    // end, so the world must supply at least 8.
    while (place.querySelectorAll('tbody tr').length < 8) await new Promise(requestAnimationFrame);
    await painted();
    // The time is taken before unmounting, so clearing up is not counted.
    const taken = performance.now() - start;
    root.unmount();
    place.remove();
    return taken;
  },
  after: () => world.close(),
};
