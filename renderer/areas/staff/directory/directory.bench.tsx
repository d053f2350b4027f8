/*
 * Measures how long the directory takes from rendering to its first painted cards when the test
 * world holds 10,000 people. They are stored before the measuring; a run mounts the page in a
 * place of its own and takes it away again.
 */
import { createRoot } from 'react-dom/client';
import type { StoredSessionUser } from '#core/session/sessionStore';
import type { TestWorld } from '#servers/kit/testWorld';
import type { Measure } from '#tools/lib/measures';
import { painted } from '#ui/testing/painted';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { AllStaffDirectory } from './AllStaffDirectory';

const PEOPLE = 10_000;
const nothing = () => {};
let world: TestWorld;
let user: StoredSessionUser;

export const directory: Measure = {
  name: 'All Staff with 10,000 people, asked for and drawn',
  limit: 150,
  async before() {
    ({ world, user } = await startWork('admin'));
    const [known] = await world.records('ehr', 'staff');
    // Copies of one stored person bring all its other fields along; ids and names are made to
    // differ, and every third person is a Doctor.
    const rows = Array.from({ length: PEOPLE }, (_, index) => ({
      ...known,
      _id: `many ${index}`,
      userId: `account ${index}`,
      username: `many${index}`,
      name: `Aaron Kila ${index}`,
      employeeId: `M${index}`,
      role: index % 3 ? 'Nurse' : 'Doctor',
    }));
    await world.put('ehr', 'staff', rows);
  },
  async run() {
    const place = document.createElement('div');
    document.body.append(place);
    const root = createRoot(place);
    const start = performance.now();
    root.render(
      <VeltoProvider>
        <AllStaffDirectory user={user} onNavigate={nothing} onLogout={nothing} />
      </VeltoProvider>,
    );
    // Twenty is the first page's size in AllStaffDirectory. Should fewer cards come, this loop
    // would not end.
    while (place.querySelectorAll('.dir-card').length < 20) await new Promise(requestAnimationFrame);
    await painted();
    // Taken before the unmounting, so clearing up is not counted.
    const taken = performance.now() - start;
    root.unmount();
    place.remove();
    return taken;
  },
  after: () => world.close(),
};
