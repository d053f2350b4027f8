/*
 * Measures how long a round of six patients takes, from the first render until the medicine lines
 * are filled. `before` opens a sample world, signs in as a nurse and fills the shared `beds`; each
 * `run` takes six off its front, so `before` must come first and occupied beds must last for all
 * the runs.
 */
import { createRoot } from 'react-dom/client';
import { patientOf } from '#areas/patients/services/patient';
import { localCache } from '#core/cache/localCache';
import { applySettings } from '#core/config/settings';
import { setApiFacilityIdGetter, setAuthToken } from '#core/http/request';
import { type Held, openWorld, type TestWorld } from '#servers/kit/testWorld';
import type { Measure } from '#tools/lib/measures';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { RoundList } from './RoundList';

const PATIENTS = 6;
const frame = () => new Promise<number>(requestAnimationFrame);

let world: TestWorld;
let beds: Held[];

export const round: Measure = {
  name: `the medicines of ${PATIENTS} patients are read and drawn`,
  limit: 300,
  async before() {
    world = await openWorld({ sample: true });
    applySettings(world.settings);
    const { token, facilityId } = await world.signIn('nurse');
    setAuthToken(token);
    setApiFacilityIdGetter(() => facilityId);
    localCache.setFacilityIdGetter(() => facilityId);
    beds = (await world.records('ehr', 'beds')).filter(bed => bed.patientId);
  },
  async run() {
    // Other patients each time: what was read before would be there at once.
    const stops = beds.splice(0, PATIENTS).map(bed => ({
      bed: String(bed.bedNumber),
      wardName: '',
      patient: patientOf({ _id: String(bed.patientId), name: 'Mary Kila' }),
    }));
    const place = document.createElement('div');
    document.body.append(place);
    const root = createRoot(place);
    // Setting up the stops and the container is left out of the time, and so is taking them down.
    const start = performance.now();
    root.render(
      <VeltoProvider>
        <RoundList stops={stops} openId={undefined} onOpen={() => {}} />
      </VeltoProvider>,
    );
    // A line still holding an ellipsis counts as loading. The check runs once per animation frame,
    // so the time is exact only to a frame.
    const drawn = () =>
      [...place.querySelectorAll('.mr-stop small')].filter(text => !text.textContent?.includes('…'));
    while (drawn().length < PATIENTS) await frame();
    const taken = performance.now() - start;
    // An error text has no ellipsis either and can end the wait, so without this a failed read
    // would pass for a quick one.
    if (/could not/.test(place.textContent ?? '')) throw new Error('The medicines could not be read.');
    root.unmount();
    place.remove();
    return taken;
  },
  after: () => world.close(),
};
