/*
 * Measures how long the event log takes to show the severe events among 50,000 after a click on
 * its filter. The setup opens a test world, stores the session and scope, writes the events and
 * then renders the page, so that page finds them in place. The world, the host element and the
 * React root are shared by the three steps, which need the order before, run, after.
 */
import { createRoot, type Root } from 'react-dom/client';
import { applySettings } from '#core/config/settings';
import { openWorld, type TestWorld } from '#servers/kit/testWorld';
import type { Measure } from '#tools/lib/measures';
import { painted } from '#ui/testing/painted';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { storeScopeOf } from '../../services/surveillanceScope';
import { storeSurveillanceSession } from '../../services/surveillanceSession';
import { GeoScopeProvider } from '../../shared/useGeoScope';
import { EventLogPage } from './EventLogPage';

const EVENTS = 50_000;
let world: TestWorld;
let place: HTMLElement;
let root: Root;

const totalText = () => place.querySelector('.ui-table-foot')?.textContent ?? '';

/**
 * Looks again at each animation frame, so the page can go on rendering between two looks. It has
 * no time limit of its own.
 */
async function until(isSo: () => boolean): Promise<void> {
  while (!isSo()) await new Promise(requestAnimationFrame);
}

export const filter: Measure = {
  name: 'the severe ones among 50,000 surveillance events',
  limit: 300,
  async before() {
    world = await openWorld({ sample: true });
    applySettings(world.settings);
    const { token, user } = await world.signIn('epidemiologist', 'surveillance');
    storeSurveillanceSession(token, { ...user });
    storeScopeOf({ ...user, countryCode: 'PG' });
    // One sample event serves as the pattern; the fields written after the spread replace its
    // identifier, day and severity.
    const [known] = await world.records<Record<string, unknown>>('surveillance', 'events');
    const day = new Date().toISOString().slice(0, 10);
    // Five batches, with `at` from 0 to 40,000, give the identifiers "many 0" to "many 49999".
    // Even indexes are severe, which makes 25,000.
    for (let at = 0; at < EVENTS; at += 10_000)
      await world.put(
        'surveillance',
        'events',
        Array.from({ length: 10_000 }, (_, index) => ({
          ...known,
          _id: `many ${at + index}`,
          eventDate: day,
          severityFlag: index % 2 === 0,
        })),
      );
    place = document.createElement('div');
    document.body.append(place);
    root = createRoot(place);
    root.render(
      <VeltoProvider>
        <GeoScopeProvider>
          <EventLogPage />
        </GeoScopeProvider>
      </VeltoProvider>,
    );
    // The pattern takes totals from 50,000 to 59,999, leaving room for the sample's own events.
    await until(() => /of 5\d,\d\d\d/.test(totalText()));
  },
  async run() {
    const before = totalText();
    const box = [...place.querySelectorAll('label')].find(each => each.textContent === 'Severe only')!;
    // The clock starts after the checkbox is found, so the search for it is not measured.
    const start = performance.now();
    box.click();
    // A changed total alone is not enough: rows marked `data-former` must be gone as well.
    await until(() => totalText() !== before && !place.querySelector('[data-former]'));
    await painted();
    return performance.now() - start;
  },
  async after() {
    root.unmount();
    place.remove();
    await world.close();
  },
};
