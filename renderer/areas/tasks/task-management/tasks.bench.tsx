/*
 * Measures how long the triage view takes to open and how soon it shows a task that was made
 * elsewhere. Both measures share the world, the facility and the mounted root through module
 * variables, so begin must come before mount, and unmount before the next mount.
 */
import { createRoot, type Root } from 'react-dom/client';
import type { TestWorld } from '#servers/kit/testWorld';
import type { Measure } from '#tools/lib/measures';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { TaskTriageView } from './TaskTriageView';

let world: TestWorld;
let facilityId: string;
let place: HTMLElement;
let root: Root;

const frame = () => new Promise(requestAnimationFrame);
/**
 * Looks once per frame, so a measured time is only as fine as one frame.
 */
async function until(isSo: () => boolean): Promise<void> {
  while (!isSo()) await frame();
}
const begin = async () => {
  ({ world, facilityId } = await startWork('headnurse'));
};
const end = () => world.close();

function mount(): void {
  place = document.createElement('div');
  document.body.append(place);
  root = createRoot(place);
  root.render(
    <VeltoProvider>
      <TaskTriageView savedView="all" onSavedViewChange={() => {}} onOpenTask={() => {}} />
    </VeltoProvider>,
  );
}
function unmount(): void {
  root.unmount();
  place.remove();
}
/**
 * One list for each of the three triage buckets; with fewer, some column is not drawn yet.
 */
const isDrawn = () => place.querySelectorAll('.ui-board-section ul').length === 3;

export const opens: Measure = {
  name: 'the triage of 2,000 tasks, asked for and drawn',
  limit: 200,
  before: begin,
  // Mounts afresh in every run and stops the clock before unmounting, so clearing away is not
  // counted.
  async run() {
    const start = performance.now();
    mount();
    await until(isDrawn);
    const taken = performance.now() - start;
    unmount();
    return taken;
  },
  after: end,
};

let changes = 0;
export const hears: Measure = {
  name: 'a task that somebody else made shows',
  limit: 1000,
  async before() {
    await begin();
    mount();
    await until(isDrawn);
  },
  async run() {
    // A new title for each run, since the view stays mounted and would still show the previous
    // one.
    changes += 1;
    const title = `Made elsewhere ${changes}`;
    const dueAt = '2020-01-01T00:00:00.000Z';
    await world.put('ehr', 'clinical-tasks', [{ title, status: 'pending', dueAt, facilityId }]);
    // Starts after the record is stored: only the way from the announcement to the page is timed.
    const start = performance.now();
    await world.announce('/clinical-tasks', 'task:changed', { facilityId });
    await until(() => place.textContent?.includes(title) ?? false);
    return performance.now() - start;
  },
  async after() {
    unmount();
    await end();
  },
};
