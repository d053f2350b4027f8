/*
 * Measures two waits of a laboratory scientist: drawing a long inbox, and finding the owner of a
 * scanned sample. Both start from begin, which fills a test world with 4,000 approved requests,
 * and finish with end, which closes it. World, names and mounted root are shared through the
 * variables below, so begin has to run before mount, and unmount before end.
 */
import { createRoot, type Root } from 'react-dom/client';
import type { StoredSessionUser } from '#core/session/sessionStore';
import type { TestWorld } from '#servers/kit/testWorld';
import type { Measure } from '#tools/lib/measures';
import type { ScreenProps } from '#ui/shell/screen';
import { startLabWork } from '#ui/testing/startLabWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { SampleCollectionsView } from './collection/SampleCollectionsView';
import { IncomingRequestsInbox } from './incoming/IncomingRequestsInbox';

let world: TestWorld;
let user: StoredSessionUser;
let facilityId: string;
let names: string[];
let place: HTMLElement;
let root: Root;

/**
 * Looks once per frame, so a measured time is rounded up to the next frame. It has no deadline: a
 * condition that never comes true keeps it waiting.
 */
async function until(isSo: () => boolean): Promise<void> {
  while (!isSo()) await new Promise(requestAnimationFrame);
}
const begin = async () => {
  ({ world, user, facilityId } = await startLabWork('scientist'));
  // The copies are made from the first pending request and shared between the first two patients,
  // so the starting data must hold pending requests of at least two.
  const requests = (await world.records('lis', 'requests')).filter(each => each.status === 'pending');
  const patients = [...new Set(requests.map(({ patientId }) => patientId))];
  const known = await world.records('ehr', 'patients');
  names = patients.slice(0, 2).map(id => String(known.find(each => each._id === id)?.fullName));
  const laboratoryId = facilityId;
  await world.put(
    'lis',
    'requests',
    Array.from({ length: 4_000 }, (_, at) => ({
      ...requests[0],
      patientId: patients[at % 2],
      _id: `many-${at}`,
      id: `many-${at}`,
      requestNumber: `MANY-${at}`,
      laboratoryId,
      status: 'approved',
      approvalStatus: 'APPROVED',
    })),
  );
};
const end = () => world.close();

function mount(Screen: (props: ScreenProps) => React.ReactNode): void {
  place = document.createElement('div');
  document.body.append(place);
  root = createRoot(place);
  root.render(
    <VeltoProvider>
      <Screen user={user} onNavigate={() => {}} onLogout={() => {}} />
    </VeltoProvider>,
  );
}
function unmount(): void {
  root.unmount();
  place.remove();
}

export const inbox: Measure = {
  name: 'the inbox of 5,000 requests, asked for and drawn',
  limit: 1500,
  before: begin,
  async run() {
    const start = performance.now();
    mount(IncomingRequestsInbox);
    // The pattern takes 4,000 to 4,099, which leaves room for approved requests that the world
    // held already.
    await until(() => /Approved \(4,0\d\d\)/.test(place.textContent ?? ''));
    const taken = performance.now() - start;
    unmount();
    return taken;
  },
  after: end,
};

let scanned = 0;
export const scan: Measure = {
  name: 'from a scan to whose sample it is, among 4,000',
  limit: 100,
  async before() {
    await begin();
    mount(SampleCollectionsView);
    await until(() => /Awaiting \(4,0\d\d\)/.test(place.textContent ?? ''));
  },
  async run() {
    const field = place.querySelector<HTMLInputElement>('input[placeholder="Scan or type an ID"]')!;
    // Runs alternate between MANY-3900 and MANY-3901. Even numbers belong to the first name and
    // odd ones to the second, so the name left from the previous run cannot end the wait at once.
    const number = 3_900 + (scanned++ % 2);
    // React watches the value property of the field itself. The prototype's setter goes past that,
    // so the input event is taken as a real change.
    const write = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!;
    write.call(field, `MANY-${number}`);
    field.dispatchEvent(new Event('input', { bubbles: true }));
    // Started after the typing, so only the way from Enter to the name is timed.
    const start = performance.now();
    field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
    await until(() => place.querySelector('.sc-found')?.textContent?.includes(names[number % 2]!) ?? false);
    return performance.now() - start;
  },
  async after() {
    unmount();
    await end();
  },
};
