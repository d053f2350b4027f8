/*
 * Measures how long the imaging worklist takes to show other rows after a click on a tab. The
 * setup fills a test world, renders the section and waits until the rows are counted; each run
 * then times one change of tab, and the teardown removes it all. The three steps share the
 * variables below, so they work only in that order.
 */
import { createRoot, type Root } from 'react-dom/client';
import type { TestWorld } from '#servers/kit/testWorld';
import type { Measure } from '#tools/lib/measures';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { ImagingRequestsSection } from './requests/ImagingRequestsSection';

const ROWS = 1_000;
let world: TestWorld;
let place: HTMLElement;
let root: Root;

const frame = () => new Promise(requestAnimationFrame);
async function until(isSo: () => boolean): Promise<void> {
  while (!isSo()) await frame();
}
const tab = (name: string) =>
  [...place.querySelectorAll('label')].find(label => label.textContent?.startsWith(name));
/**
 * Keeps only the digits, so "All 1,001" gives 1001. While the tab is missing the result is NaN,
 * which is greater than nothing, so the setup goes on waiting.
 */
const countOf = (name: string) => Number(tab(name)?.textContent?.replace(/\D/g, ''));

let isAll = false;
export const filters: Measure = {
  name: 'the imaging worklist of 1,000 examinations, filtered anew',
  limit: 150,
  async before() {
    const begun = await startWork('radiologist');
    world = begun.world;
    const [patient] = await world.records('ehr', 'patients');
    const { facilityId } = begun;
    // The two statuses alternate, 500 rows each, and the request times lie a minute apart.
    const requests = Array.from({ length: ROWS }, (_, index) => ({
      _id: `bench-${index}`,
      patientId: patient?._id,
      facilityId,
      modality: 'x_ray',
      bodyPart: 'Chest',
      requestNumber: `B-${index}`,
      status: index % 2 ? 'requested' : 'scheduled',
      requestedAt: new Date(Date.now() - index * 60_000).toISOString(),
    }));
    await world.put('ehr', 'imaging-requests', requests);
    place = document.createElement('div');
    document.body.append(place);
    root = createRoot(place);
    root.render(
      <VeltoProvider>
        <ImagingRequestsSection />
      </VeltoProvider>,
    );
    // Strictly more than the thousand rows put in, so at least one other examination has to be
    // counted too.
    await until(() => countOf('All') > ROWS);
  },
  async run() {
    // Read before the click, since the change is recognised by comparing with this text.
    const before = place.querySelector('tbody')?.textContent;
    const start = performance.now();
    // Each run goes to the other tab. Clicking the one already chosen would leave the table as it
    // is, and the wait below would not end.
    isAll = !isAll;
    tab(isAll ? 'Scheduled' : 'To schedule')?.click();
    await until(() => place.querySelector('tbody')?.textContent !== before);
    return performance.now() - start;
  },
  async after() {
    root.unmount();
    place.remove();
    await world.close();
  },
};
