/*
 * Measures how long the department workspace takes from the first render to a filled table. The
 * before step starts the test world and sets the user and department that run relies on, and after
 * closes that world.
 */
import { createRoot } from 'react-dom/client';
import type { StoredSessionUser } from '#core/session/sessionStore';
import type { TestWorld } from '#servers/kit/testWorld';
import type { Measure } from '#tools/lib/measures';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { DepartmentWorkspace } from './workspace/DepartmentWorkspace';

let world: TestWorld;
let user: StoredSessionUser;
let departmentId = '';

/**
 * Resolves at the next animation frame, which gives the browser a chance to draw between two looks
 * at the table.
 */
const frame = () => new Promise(requestAnimationFrame);

export const workspace: Measure = {
  name: 'a department with 1,000 enrolled patients, asked for and drawn',
  limit: 300,
  async before() {
    ({ world, user } = await startWork('doctor'));
    const departments = await world.records<{ _id: string; name: string; facilityId: string }>(
      'ehr',
      'departments',
    );
    const { _id, facilityId } = departments.find(({ name }) => name === 'Internal Medicine')!;
    departmentId = _id;
    const patients = await world.records('ehr', 'patients');
    const enrolledAt = new Date().toISOString();
    // The patients are reused in turn, so fewer than 1,000 are enough, but there must be at least
    // one. Enrolment ids and numbers stay unique, from MED-2000 to MED-2999.
    const rows = Array.from({ length: 1000 }, (_, index) => ({
      _id: `many ${index}`,
      departmentId,
      facilityId,
      enrolledAt,
      status: 'active',
      sourceType: 'walk_in',
      tags: [],
      patientId: patients[index % patients.length]!._id,
      deptRegNo: `MED-${2000 + index}`,
    }));
    await world.put('ehr', 'department-enrolments', rows);
  },
  async run() {
    const place = document.createElement('div');
    document.body.append(place);
    const root = createRoot(place);
    const start = performance.now();
    root.render(
      <VeltoProvider>
        <DepartmentWorkspace departmentId={departmentId} user={user} />
      </VeltoProvider>,
    );
    // Drawn means that 25 table rows are there, not all 1,000.
    while (place.querySelectorAll('tbody tr').length < 25) await frame();
    const taken = performance.now() - start;
    // Cleared away after the time is taken, so the cleaning up does not count.
    root.unmount();
    place.remove();
    return taken;
  },
  after: () => world.close(),
};
