/*
 * Times Ward Meals from its first render until five table rows are drawn. `before` gets the world
 * and the user. `run` draws with that user and `after` closes the world, so `before` has to finish
 * first.
 */
import { createRoot } from 'react-dom/client';
import type { StoredSessionUser } from '#core/session/sessionStore';
import type { TestWorld } from '#servers/kit/testWorld';
import type { Measure } from '#tools/lib/measures';
import { painted } from '#ui/testing/painted';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { WardMealsPage } from './WardMealsPage';

const nothing = () => {};
let world: TestWorld;
let user: StoredSessionUser;

export const wardMeals: Measure = {
  name: 'Ward Meals of a full ward, asked for and drawn',
  limit: 150,
  async before() {
    ({ world, user } = await startWork('nurse'));
  },
  async run() {
    const place = document.createElement('div');
    document.body.append(place);
    const root = createRoot(place);
    const start = performance.now();
    root.render(
      <VeltoProvider>
        <WardMealsPage user={user} onNavigate={nothing} onLogout={nothing} />
      </VeltoProvider>,
    );
    // Looks once a frame. Nothing but a fifth row ends this wait, so the ward drawn here needs at
    // least five.
    while (place.querySelectorAll('tbody tr').length < 5) await new Promise(requestAnimationFrame);
    await painted();
    const taken = performance.now() - start;
    root.unmount();
    place.remove();
    return taken;
  },
  after: () => world.close(),
};
