/*
 * Measures two waits of a user while the server is slow: until a dashboard's frame is painted, and
 * until a typed letter shows. Both measures share the world, user, element and root below, so they
 * can't run at the same time. Preparation stays outside the measured time.
 */
import { createRoot, type Root } from 'react-dom/client';
import type { StoredSessionUser } from '#core/session/sessionStore';
import type { TestWorld } from '#servers/kit/testWorld';
import type { Measure } from '#tools/lib/measures';
import { PatientSearch } from '../inputs/PatientSearch';
import { AdminDashboardShell } from '../shell/AdminDashboardShell';
import { VeltoProvider } from '../theme/VeltoProvider';
import { painted } from './painted';
import { startWork } from './startWork';

const nothing = () => {};
let world: TestWorld;
let user: StoredSessionUser;
let place: HTMLElement;
let root: Root;

/** A page whose server answers nothing for as long as it is measured. */
async function begin(): Promise<void> {
  ({ world, user } = await startWork('admin'));
  // Only after the sign-in, which itself needs an answer from this world.
  await world.fail({ mode: 'slow' });
  place = document.createElement('div');
  document.body.append(place);
}

async function end(): Promise<void> {
  root.unmount();
  // The world is closed by hand, because `startPage` does that itself only inside a running test.
  place.remove();
  await world.close();
}

async function untilThere(selector: string): Promise<HTMLElement> {
  // Looks once a frame and has no time limit: a selector that never matches waits for ever.
  for (;;) {
    const found = place.querySelector<HTMLElement>(selector);
    if (found) return found;
    await new Promise(requestAnimationFrame);
  }
}

export const frame: Measure = {
  name: 'a dashboard’s frame paints while its data is awaited',
  limit: 100,
  before: begin,
  run: async () => {
    // Each run mounts from nothing, and taking the former page down isn't counted. In the first
    // run there may be no root yet.
    root?.unmount();
    root = createRoot(place);
    const start = performance.now();
    root.render(
      <VeltoProvider>
        <AdminDashboardShell user={user} activePage="patients" onNavigate={nothing} onLogout={nothing}>
          <h1>Patients</h1>
        </AdminDashboardShell>
      </VeltoProvider>,
    );
    await untilThere('main h1');
    await painted();
    return performance.now() - start;
  },
  after: end,
};

export const letter: Measure = {
  name: 'a letter typed into a search shows while the last one is awaited',
  limit: 50,
  async before() {
    await begin();
    root = createRoot(place);
    root.render(
      <VeltoProvider>
        <PatientSearch label="Patient" value={null} onChange={nothing} />
      </VeltoProvider>,
    );
    // `insertText` writes where the focus is, so the field needs it before the first run.
    (await untilThere('input')).focus();
  },
  run: async () => {
    const field = place.querySelector('input')!;
    const start = performance.now();
    // Goes through the browser's own editing, so React hears an input event as with a real key.
    document.execCommand('insertText', false, 'a');
    await painted();
    if (!field.value.endsWith('a')) throw new Error('The letter is not there.');
    return performance.now() - start;
  },
  after: end,
};
